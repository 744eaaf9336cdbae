/** Our name in the profile; the pencil turns it into a field. */
import { styled } from 'styled-components';
import { MAX_USERNAME_LENGTH } from '../../core/constants';
import { MivraIconButton } from '../icons';
import { DisplayNameField } from '../kit/DisplayNameField';
import { Field } from '../kit/MivraInput';
import { oneLine } from '../kit/Text';

interface Props {
  readonly name: string;
  readonly isEdited: boolean;
  readonly onEdit: () => void;
  readonly onChange: (name: string) => void;
  readonly onSave: () => void;
}

export const ProfileName = ({ name, isEdited, onEdit, onChange, onSave }: Props) =>
  isEdited ? (
    <NameField
      name={name}
      placeholder={i18n('displayName')}
      maxLength={MAX_USERNAME_LENGTH - 1}
      onChange={onChange}
    >
      <MivraIconButton
        iconType="save_tick"
        iconSize={22}
        aria-label={i18n('save')}
        onClick={onSave}
      />
    </NameField>
  ) : (
    <Name>
      <b dir="auto">{name}</b>
      <MivraIconButton
        iconType="pencil"
        iconSize={20}
        iconColor="var(--color-text-subtle)"
        aria-label={i18n('editName')}
        onClick={onEdit}
      />
    </Name>
  );

const Name = styled.div`
  align-items: center;
  display: flex;
  font-size: 20px;
  gap: 10px;
  margin-top: 14px;
  max-width: 100%;

  b {
    font-weight: 600;
    ${oneLine}
  }
`;

const NameField = styled(DisplayNameField)`
  /* Clear of the button below the picture. */
  margin-top: 16px;
  text-align: center;
  width: 240px;

  ${Field} {
    gap: 8px;
    height: 40px;
  }
`;
