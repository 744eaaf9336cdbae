/** A switch. It keeps no state: its caller changes `active`. */
import { styled } from 'styled-components';
import { askToConfirm } from '../../state/confirmation';
import type { ConfirmModalProps } from '../../state/modals';

interface Props {
  readonly active: boolean;
  readonly onClick: () => unknown;
  /** What it asks first, if `shouldShowConfirm` is set. */
  readonly confirmationDialogParams?: ConfirmModalProps;
  /** What it switches. */
  readonly 'aria-label': string;
}

export function MivraToggle({
  active,
  onClick,
  confirmationDialogParams,
  'aria-label': label,
}: Props) {
  return (
    <Track
      type="button"
      aria-pressed={active}
      aria-label={label}
      onClick={event => {
        if (confirmationDialogParams?.shouldShowConfirm) {
          // A caller's own action takes the place of this one.
          askToConfirm({ onClickOk: onClick, ...confirmationDialogParams });
        } else {
          event.stopPropagation();
          onClick();
        }
      }}
    >
      <Knob />
    </Track>
  );
}

const Track = styled.button`
  --track: var(--color-toggleOff);
  background: var(--track);
  border: 0;
  border-radius: 13px;
  cursor: pointer;
  flex: none;
  height: 26px;
  padding: 3px;
  transition: background-color var(--default-duration);
  width: 46px;

  &[aria-pressed='true'] {
    --track: color-mix(in srgb, #00a638 30%, var(--color-settings-right-pane-option));
  }
  &:hover {
    background: color-mix(in srgb, var(--track), var(--color-text) 15%);
  }
`;

const Knob = styled.span`
  background: var(--color-toggle-btn);
  border-radius: 50%;
  display: block;
  height: 20px;
  transition: background-color var(--default-duration), translate var(--default-duration);
  width: 20px;

  [aria-pressed='true'] > & {
    background: #00a638;
    translate: 20px;
  }
  [dir='rtl'] [aria-pressed='true'] > & {
    translate: -20px;
  }

  @media (forced-colors: active) {
    background: ButtonText;

    [aria-pressed='true'] > & {
      background: SelectedItemText;
    }
  }
  @media (prefers-reduced-motion: reduce) {
    transition-property: background-color;
  }
`;
