/** A link that leads out of the program. With an `href` the browser would show the address in a corner of the window. */
import type { MouseEvent, ReactNode } from 'react';
import { styled } from 'styled-components';

interface Props {
  readonly onOpen: () => void;
  readonly className?: string;
  readonly children: ReactNode;
}

const MIDDLE_BUTTON = 1;

export function WebLink({ onOpen, className, children }: Props) {
  const open = (event: MouseEvent) => {
    event.stopPropagation();
    onOpen();
  };
  return (
    <Link
      className={className}
      role="link"
      tabIndex={0}
      onClick={open}
      onAuxClick={event => event.button === MIDDLE_BUTTON && open(event)}
      onKeyDown={({ key, currentTarget }) => key === 'Enter' && currentTarget.click()}
    >
      {children}
    </Link>
  );
}

const Link = styled.a`
  cursor: pointer;
  text-decoration: underline;
  text-underline-offset: 2px;
`;
