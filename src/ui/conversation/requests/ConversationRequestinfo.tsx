/** Tells below a stranger's messages that an answer accepts them. */
import { styled } from 'styled-components';
import { useIncomingRequest } from './use-incoming-request';

export function ConversationRequestinfo() {
  return useIncomingRequest() && <Hint>{i18n('respondingToRequestWarning')}</Hint>;
}

const Hint = styled.p`
  color: var(--color-text-subtle);
  flex: none;
  font-size: 13px;
  margin: 6px auto;
  max-width: 390px;
  text-align: center;
`;
