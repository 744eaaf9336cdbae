/** Keeps a mistake in one part of the window to that part, which is then gone. */
import { Component, type ReactNode } from 'react';
import { log } from '../../core/log';

interface Props {
  /** What shows in its place, if anything. */
  readonly instead?: ReactNode;
  readonly children: ReactNode;
}

export class FailureBoundary extends Component<Props, { readonly hasFailed: boolean }> {
  override state = { hasFailed: false };

  static getDerivedStateFromError() {
    return { hasFailed: true };
  }

  override componentDidCatch(error: unknown) {
    log.error('A part of the window failed:', error);
  }

  override render() {
    return this.state.hasFailed ? this.props.instead : this.props.children;
  }
}
