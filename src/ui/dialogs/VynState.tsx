/** Whether our account has a name of the name service, and the ways to one. */
import { useDispatch } from 'react-redux';
import { styled } from 'styled-components';
import { useConversationVynHolder } from '../../state/hooks';
import { updateAboutVynModal, vynLinkModal } from '../../state/modals';
import { MivraIcon } from '../icons';
import { MivraButton, MivraButtonColor, MivraButtonType } from '../kit/MivraButton';

interface Props {
  readonly ourId: string;
  /** The dialog with the link takes the place of this one. */
  readonly onLeave: () => void;
}

export function VynState({ ourId, onLeave }: Props) {
  const dispatch = useDispatch();
  if (useConversationVynHolder(ourId)) {
    return (
      <Verified>
        {i18n('vynVerified')}
        <MivraIcon iconType="circleWithTick" iconSize={18} />
      </Verified>
    );
  }
  return (
    <>
      <MivraButton
        buttonType={MivraButtonType.Medium}
        buttonColor={MivraButtonColor.Secondary}
        iconType="vynlogo"
        iconSize={22}
        text={i18n('linkYourVyn')}
        style={{ gap: 10, marginTop: 10 }}
        onClick={() => {
          onLeave();
          dispatch(vynLinkModal({}));
        }}
      />
      <Hint type="button" onClick={() => dispatch(updateAboutVynModal({}))}>
        {i18n('readMoreAboutVYN')}
        <MivraIcon iconType="infoCircle" iconSize={16} />
      </Hint>
    </>
  );
}

const Verified = styled.div`
  align-items: center;
  color: var(--green-word);
  display: flex;
  font-weight: 500;
  gap: 6px;
  margin-top: 12px;
`;

const Hint = styled.button`
  align-items: center;
  background: none;
  border: 0;
  border-radius: 8px;
  color: var(--color-text-subtle);
  cursor: pointer;
  display: flex;
  font: inherit;
  font-size: 13px;
  gap: 6px;
  margin-top: 8px;
  padding: 0 4px;

  &:hover {
    color: var(--color-text);
  }
`;
