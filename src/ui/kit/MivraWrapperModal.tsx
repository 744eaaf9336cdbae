/** The shell that dialogs draw themselves in. */
import { type ReactNode, useEffect, useId, useRef } from 'react';
import { styled } from 'styled-components';
import { MivraIconButton, type MivraIconType } from '../icons';
import { Loader } from './Loader';
import { MivraButton, MivraButtonColor, MivraButtonType } from './MivraButton';
import { appear, disappear, grow, leaveSlowly, shrink } from './motion';
import { MivraSpinner } from './Spinner';
import { useDialog } from './use-dialog';

interface DialogButton {
  readonly text?: string;
  readonly buttonType?: MivraButtonType;
  readonly color?: MivraButtonColor;
  readonly iconType?: MivraIconType;
  readonly iconSize?: number;
}

export interface HeaderIconButton {
  readonly iconType: MivraIconType;
  readonly iconRotation?: number;
  readonly 'aria-label': string;
  readonly onClick: () => void;
}

interface Props {
  readonly title?: ReactNode;
  readonly showHeader?: boolean;
  /** Without a header. By itself all that the dialog says is its name. */
  readonly 'aria-label'?: string;
  readonly showExitIcon?: boolean;
  /** Beside the title. */
  readonly headerIconButtons?: readonly HeaderIconButton[];
  /** Of its box: `styled(MivraWrapperModal)` gives a dialog a look of its own. */
  readonly className?: string;
  /** Shows a tile before the words, which holds `customIcon`. */
  readonly iconShow?: boolean;
  readonly customIcon?: ReactNode;
  readonly okButton?: DialogButton & {
    readonly disabled?: boolean;
    readonly onClickOkHandler?: () => unknown;
  };
  readonly cancelButton?: DialogButton & {
    /** Whether it is there. */
    readonly status?: boolean;
    readonly onClickCancelHandler?: () => unknown;
  };
  readonly isloading?: boolean;
  readonly onClose?: () => unknown;
  readonly children?: ReactNode;
}

export function MivraWrapperModal({
  title,
  showHeader = true,
  'aria-label': label,
  showExitIcon,
  headerIconButtons = [],
  className,
  iconShow = false,
  customIcon,
  okButton,
  cancelButton,
  isloading = false,
  onClose,
  children,
}: Props) {
  const dialog = useDialog(onClose);
  const { ref: box } = dialog;
  const id = useId();
  const lastFocused = useRef<HTMLElement>(null);
  useEffect(() => {
    // What had the focus has lost it while the dialog was busy.
    if (!isloading && document.activeElement === document.body) {
      const target = lastFocused.current?.isConnected ? lastFocused : box;
      target.current?.focus();
    }
  }, [isloading, box]);

  const buttonWidth = { minWidth: iconShow ? 235 : 200 };
  return (
    <Layer ref={leaveSlowly}>
      <Box
        {...dialog}
        aria-label={label}
        aria-labelledby={label ? undefined : `${id}-${showHeader && title ? 'title' : 'body'}`}
        aria-busy={isloading}
        className={className}
      >
        <Content
          inert={isloading}
          onFocus={({ target }) => {
            lastFocused.current = target;
          }}
        >
          <Top>
            {iconShow && <IconTile>{customIcon}</IconTile>}
            <Column>
              {showHeader && (
                <Header>
                  <h3 id={`${id}-title`}>{title}</h3>
                  {headerIconButtons.map(button => (
                    <MivraIconButton key={button['aria-label']} iconSize="large" {...button} />
                  ))}
                  {showExitIcon && (
                    <ExitButton>
                      <MivraIconButton
                        iconType="exit"
                        iconSize={25}
                        aria-label={i18n('close')}
                        onClick={() => onClose?.()}
                      />
                    </ExitButton>
                  )}
                </Header>
              )}
              <Body id={`${id}-body`}>{children}</Body>
            </Column>
          </Top>
          <Footer>
            {cancelButton?.status && (
              <MivraButton
                text={cancelButton.text}
                buttonType={cancelButton.buttonType ?? MivraButtonType.Brand}
                buttonColor={cancelButton.color ?? MivraButtonColor.Secondary}
                iconType={cancelButton.iconType}
                iconSize={cancelButton.iconSize ?? 10}
                style={buttonWidth}
                onClick={() => cancelButton.onClickCancelHandler?.()}
              />
            )}
            <MivraButton
              text={okButton?.text || i18n('ok')}
              buttonType={okButton?.buttonType ?? MivraButtonType.Brand}
              buttonColor={okButton?.color ?? MivraButtonColor.Secondary}
              iconType={okButton?.iconType}
              iconSize={okButton?.iconSize ?? 10}
              disabled={okButton?.disabled}
              style={buttonWidth}
              onClick={() => okButton?.onClickOkHandler?.()}
            />
          </Footer>
        </Content>
        {isloading && (
          <Loader>
            <MivraSpinner loading />
          </Loader>
        )}
      </Box>
    </Layer>
  );
}

/** Covers the window; sizes inside may refer to it, which hold at every zoom (`vh` does not). */
export const Layer = styled.div`
  align-items: center;
  animation: ${appear} 0.2s;
  background: var(--color-modal-background);
  color: var(--color-text);
  container-type: size;
  cursor: default;
  display: flex;
  inset: 0;
  justify-content: center;
  position: fixed;
  z-index: 100;

  @media (prefers-reduced-motion: reduce) {
    animation-duration: 0.1s;
  }

  &.leaving {
    animation: ${disappear} 0.1s forwards;
  }
`;

export const Box = styled.div`
  animation: ${grow} 0.2s cubic-bezier(0.2, 0.8, 0.2, 1);
  background: var(--color-modal-bg);
  border-radius: 20px;
  box-shadow: 0 24px 64px #00000059;
  display: flex;
  flex-direction: column;
  max-height: calc(100% - 24px);
  max-width: min(538px, calc(100% - 32px));
  outline: 0;
  padding: 24px;
  position: relative;

  .leaving > & {
    animation: ${shrink} 0.1s forwards;
  }

  @media (prefers-reduced-motion: reduce) {
    &,
    .leaving > & {
      animation: none;
    }
  }
`;

const Content = styled.div`
  display: flex;
  flex-direction: column;
  min-height: 0;
`;

const Top = styled.div`
  display: flex;
  gap: 18px;
  min-height: 0;
`;

/** Before the words of a dialog. */
export const IconTile = styled.div`
  align-items: center;
  background: var(--color-modal-icon-bg);
  border-radius: 16px;
  display: flex;
  flex: none;
  height: 60px;
  justify-content: center;
  width: 60px;
`;

const Column = styled.div`
  display: flex;
  flex: 1;
  flex-direction: column;
  min-width: 0;
`;

export const Header = styled.div`
  align-items: flex-start;
  display: flex;
  flex: none;
  gap: 10px;
  margin: 4px 0 6px;

  /* It may hold a name, of any length. */
  h3 {
    -webkit-box-orient: vertical;
    display: -webkit-box;
    -webkit-line-clamp: 3;
    min-width: 0;
    overflow: hidden;
    overflow-wrap: anywhere;
  }
`;

const ExitButton = styled.span`
  color: var(--color-profile-close);
  margin-block: -2px 0;
  margin-inline: auto -4px;
`;

const Body = styled.div`
  /* Room for the rings of what has the focus, which end at the edge of what scrolls. */
  margin: -4px;
  max-height: var(--body-height, 65cqh);
  overflow-y: auto;
  overflow-wrap: anywhere;
  padding: 4px;
`;

const Footer = styled.div`
  display: flex;
  flex: none;
  flex-wrap: wrap;
  gap: 14px;
  justify-content: center;
  margin-top: 24px;

  button {
    height: auto;
    max-width: 100%;
    min-height: 60px;
    white-space: normal;

    &.medium {
      min-height: 50px;
    }
  }
`;
