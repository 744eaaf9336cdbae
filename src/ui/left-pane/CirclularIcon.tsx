/** The sign of those who wait for an answer, on a round ground. */
import { styled } from 'styled-components';

export const CirclularIcon = () => (
  <Tile>
    <img src="images/mivra/message_request.svg" alt="" />
  </Tile>
);

const Tile = styled.span`
  align-items: center;
  background: var(--color-request-banner-icon-background);
  border-radius: 50%;
  display: flex;
  flex: none;
  height: 42px;
  justify-content: center;
  width: 42px;

  img {
    width: 22px;
  }
`;
