/** Chooses one of several values for a setting. */
import { useState } from 'react';
import { styled } from 'styled-components';
import type { Closable, OptionPickerParameters } from '../../state/modals';
import { Choices } from '../kit/Choices';
import { MivraButtonColor } from '../kit/MivraButton';
import { MivraWrapperModal } from '../kit/MivraWrapperModal';
import { useEnter } from '../kit/use-enter';

export function MivraSettingMiniModal({
  headerName,
  content,
  selectedItem = '',
  onClick,
  onClose,
}: OptionPickerParameters & Closable) {
  const [selected, setSelected] = useState(selectedItem);

  function save() {
    onClick(selected);
    onClose();
  }
  useEnter(save);

  return (
    <MivraWrapperModal
      title={headerName}
      onClose={onClose}
      okButton={{ text: i18n('save'), color: MivraButtonColor.Primary, onClickOkHandler: save }}
      cancelButton={{ status: true, text: i18n('cancel'), onClickCancelHandler: onClose }}
    >
      <Values
        label={headerName}
        items={content.map(value => ({ value, label: value }))}
        chosen={selected}
        autoFocus
        onChoose={setSelected}
      />
    </MivraWrapperModal>
  );
}

const Values = styled(Choices)`
  display: grid;
  gap: 6px;
  margin-top: 10px;

  label:has(:checked) {
    background: var(--color-confirm-modal-inner-bg);
  }
`;
