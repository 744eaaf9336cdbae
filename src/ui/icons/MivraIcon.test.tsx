import { render } from '@testing-library/react';
import { expect, test } from 'vitest';
import type { IconSize } from '../../state/look';
import { MivraIcon } from './index';

test.each([
  [undefined, '18'],
  [0, '18'],
  [25, '25'],
  ['huge', '30'],
  ['enormous', '20'],
])('the size %j is %s pixels', (size, pixels) => {
  const { container } = render(<MivraIcon iconType="gear" iconSize={size as IconSize} />);
  expect(container.querySelector('svg')?.getAttribute('height')).toBe(pixels);
});

test('a clip rule needs a fill rule', () => {
  const { container } = render(
    <>
      <MivraIcon iconType="gear" fillRule="evenodd" />
      <MivraIcon iconType="gear" clipRule="evenodd" />
    </>,
  );
  const rules = [...container.querySelectorAll('path')].map(path =>
    ['fill-rule', 'clip-rule'].map(name => path.getAttribute(name)),
  );
  expect(rules).toEqual([
    ['evenodd', 'inherit'],
    [null, null],
  ]);
});
