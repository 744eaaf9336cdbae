/** A dialog that asks for something. Enter answers it, too. */
import { type ReactNode, useState } from 'react';
import { MivraButtonColor } from '../kit/MivraButton';
import { MivraWrapperModal } from '../kit/MivraWrapperModal';
import { useEnter } from '../kit/use-enter';

interface Props {
  readonly title: string;
  readonly icon?: ReactNode;
  readonly okText?: string;
  /** Nothing is answered yet. */
  readonly isEmpty?: boolean;
  /** Gives whether the dialog is done. It is busy for as long as this takes. */
  readonly onAnswer: () => boolean | Promise<boolean>;
  readonly onClose: () => void;
  readonly children: ReactNode;
}

export function FormDialog({ title, icon, okText, isEmpty, onAnswer, onClose, children }: Props) {
  const [isBusy, setIsBusy] = useState(false);

  async function confirm() {
    if (isBusy || isEmpty) {
      return;
    }
    const answer = onAnswer();
    setIsBusy(answer instanceof Promise);
    if (await answer) {
      onClose();
    }
    setIsBusy(false);
  }
  useEnter(confirm);

  return (
    <MivraWrapperModal
      title={title}
      iconShow={Boolean(icon)}
      customIcon={icon}
      isloading={isBusy}
      onClose={onClose}
      okButton={{
        text: okText,
        color: MivraButtonColor.Primary,
        disabled: isEmpty,
        onClickOkHandler: confirm,
      }}
      cancelButton={{ status: true, text: i18n('cancel'), onClickCancelHandler: onClose }}
    >
      {children}
    </MivraWrapperModal>
  );
}
