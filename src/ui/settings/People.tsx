/** The look of pages that list accounts. */
import { type ReactNode, useState } from 'react';
import { styled } from 'styled-components';
import { EmptyList } from '../kit/EmptyList';
import { oneLine } from '../kit/Text';
import { useKeptFocus } from '../kit/use-kept-focus';

/** More than fit into the list. Strangers may send thousands, and to draw all would hold up the window. */
const STEP = 50;

interface Props<Item> {
  readonly of: readonly Item[];
  readonly children: (item: Item) => ReactNode;
}

export function People<Item>({ of: items, children: drawPerson }: Props<Item>) {
  const [count, setCount] = useState(STEP);
  return (
    <List
      {...useKeptFocus()}
      onScroll={({ currentTarget: { scrollTop, scrollHeight, clientHeight } }) => {
        if (scrollTop + 2 * clientHeight >= scrollHeight) {
          setCount(Math.min(count, items.length) + STEP);
        }
      }}
    >
      {items.slice(0, count).map(drawPerson)}
    </List>
  );
}

/** It leaves room for what stands around it: the button that answers all is always in view. */
const List = styled.ul`
  background: var(--color-settings-right-pane-option);
  border-radius: 16px;
  display: grid;
  gap: 2px;
  grid-auto-rows: max-content;
  grid-template-columns: minmax(0, 1fr);
  list-style: none;
  margin: 0;
  max-height: clamp(200px, 100cqh - 256px, 75cqh);
  overflow-y: auto;
  padding: 6px;

  &:only-child {
    max-height: max(200px, 100cqh - 104px);
  }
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
