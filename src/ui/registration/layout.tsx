/** What the steps of the registration have in common. */
import type { ReactNode } from 'react';
import { styled } from 'styled-components';
import { MivraIconButton } from '../icons';
import { MivraButton, MivraButtonType } from '../kit/MivraButton';

export const Stack = styled.div`
  display: flex;
  flex-direction: column;
  gap: 16px;
  position: relative;
`;

export const Paragraph = styled.p`
  color: var(--color-text-signIn);
  margin: 0;
`;

/** As wide as the column. */
export const WideButton = styled(MivraButton).attrs({ buttonType: MivraButtonType.Brand })`
  margin-top: 4px;
  width: 100%;
`;

interface TitleProps {
  readonly children: ReactNode;
  readonly onBack: () => void;
}

export function TitleWithBack({ children, onBack }: TitleProps) {
  return (
    <TitleRow>
      <GoBackMainMenuButton onClick={onBack} />
      <h2>{children}</h2>
    </TitleRow>
  );
}

const GoBackMainMenuButton = ({ onClick }: { readonly onClick: () => void }) => (
  <MivraIconButton
    iconType="KeyboardBackspaceArrow"
    iconSize={24}
    padding="10px"
    aria-label={i18n('goBack')}
    onClick={onClick}
  />
);

const TitleRow = styled.div`
  align-items: center;
  display: flex;
  gap: 14px;

  > button {
    margin-inline-start: -10px;
  }
`;
