import { styled } from 'styled-components';
import { MivraButton, MivraButtonType } from '../kit/MivraButton';

/** Below what a page of the settings shows. */
export const PageButton = styled(MivraButton).attrs({ buttonType: MivraButtonType.Brand })`
  justify-self: end;
  margin-top: 8px;

  &.brand {
    font-size: 16px;
    height: 50px;
  }
`;
