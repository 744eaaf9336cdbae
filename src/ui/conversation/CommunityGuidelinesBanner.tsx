/** Stands over the messages of every social group. */
import { useDispatch } from 'react-redux';
import { styled } from 'styled-components';
import { updateCommunityGuidelinesModal } from '../../state/modals';
import { MivraButton, MivraButtonColor, MivraButtonType } from '../kit/MivraButton';
import { oneLine } from '../kit/Text';

/**
 * Needs no props and reads no state. The guidelines themselves are not held here: the button only
 * dispatches an action with an empty object.
 */
export function CommunityGuidelinesBanner() {
  const dispatch = useDispatch();
  return (
    <Card>
      <p>
        <b>Pinned Message</b>
        <span>Community guidelines</span>
      </p>
      <MivraButton
        buttonType={MivraButtonType.Brand}
        buttonColor={MivraButtonColor.Secondary}
        text="Read More"
        onClick={() => dispatch(updateCommunityGuidelinesModal({}))}
      />
    </Card>
  );
}

/**
 * With flex: none a column full of messages cannot squeeze the card. The text may shrink to
 * nothing (min-width: 0), so long lines are cut before they push the button out. The doubled &&
 * outweighs the button's own single-class styles, whichever are inserted later.
 */
const Card = styled.aside`
  align-items: center;
  background: var(--color-conversation-list);
  border-radius: 16px;
  display: flex;
  flex: none;
  gap: 12px;
  margin: 0 20px 8px;
  padding-block: 8px;
  padding-inline: 16px 8px;

  p {
    border-inline-start: 3px solid var(--color-accent);
    display: grid;
    flex: 1;
    margin: 0;
    min-width: 0;
    padding-inline-start: 12px;
  }
  b {
    font-weight: 600;
    ${oneLine}
  }
  span {
    color: var(--color-text-subtle);
    font-size: 13px;
    ${oneLine}
  }
  && > button {
    border-radius: 12px;
    font-size: 14px;
    height: 40px;
    min-width: 0;
  }
`;
