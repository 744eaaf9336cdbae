/** A row of the settings: what it is about, and at its end what one can do about it. */
import type { ReactNode } from 'react';
import { styled } from 'styled-components';
import { MivraIcon, type MivraIconType } from '../icons';

interface Props {
  readonly title: string;
  readonly description?: string;
  readonly icon?: MivraIconType;
  readonly children: ReactNode;
}

export const MivraSettingsItemWrapper = ({
  title,
  description,
  icon = 'torviaCoinLogo',
  children,
}: Props) => (
  <Row>
    <MivraIcon iconType={icon} iconSize={24} />
    <Words>
      <b>{title}</b>
      {description && <span>{description}</span>}
    </Words>
    {children}
  </Row>
);

const Row = styled.div`
  align-items: center;
  display: flex;
  gap: 15px;
  padding: 15px 20px;
`;

const Words = styled.div`
  display: grid;
  flex: 1;
  gap: 4px;
  min-width: 0;

  b {
    font-size: 14px;
    font-weight: 500;
  }
  span {
    color: var(--color-text-subtle);
    font-size: 13px;
  }
`;
