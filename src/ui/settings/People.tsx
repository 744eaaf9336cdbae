/** The look of pages that list accounts. */
import type { ReactNode } from 'react';
import { styled } from 'styled-components';
import { EmptyList } from '../kit/EmptyList';
import { oneLine } from '../kit/Text';
import { useKeptFocus } from '../kit/use-kept-focus';

export const People = ({ children }: { readonly children: ReactNode }) => (
  <List {...useKeptFocus()}>{children}</List>
);

const List = styled.ul`
  background: var(--color-settings-right-pane-option);
  border-radius: 16px;
  display: grid;
  gap: 2px;
  grid-template-columns: minmax(0, 1fr);
  list-style: none;
  margin: 0;
  padding: 6px;
`;

/** Where the name would have no room beside them, the buttons go below. */
export const Person = styled.li`
  align-items: center;
  border-radius: 12px;
  display: flex;
  flex-wrap: wrap;
  gap: 8px 14px;
  min-height: 60px;
  padding: 8px 12px;

  > b {
    flex: 1 1 100px;
    font-size: 15px;
    font-weight: 500;
    ${oneLine}
  }
  > :last-child {
    margin-inline-start: auto;
  }
  .brand {
    border-radius: 14px;
    flex: none;
    font-size: 14px;
    height: 40px;
    min-width: 100px;
    padding: 0 16px;
  }
`;

export const EmptyPage = styled(EmptyList)`
  min-height: 60vh;
`;
