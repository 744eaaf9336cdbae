/** Every state that a component shows in its fixtures. */
import { expect, test } from 'vitest';
import { loadFixtures, startFixtures } from '../../scripts/fixtures.mjs';
import { findCoveredTimes } from '../fixtures/covered-times.mjs';
import { findFaintTexts } from '../fixtures/faint-texts.mjs';

const CONTROLS = ['button', 'link', 'textbox', 'checkbox', 'radio', 'slider', 'dialog'];

/** A screen reader has nothing to say of them. */
async function findNamelessControls(page) {
  const session = await page.createCDPSession();
  const { nodes } = await session.send('Accessibility.getFullAXTree');
  const nameless = nodes.filter(
    ({ ignored, role, name }) => !ignored && CONTROLS.includes(role?.value) && !name?.value,
  );
  return Promise.all(
    nameless.map(({ backendDOMNodeId: backendNodeId }) =>
      session.send('DOM.getOuterHTML', { backendNodeId }),
    ),
  );
}

/** What stands at their end would be out of sight. Only rows, as of tabs, may do so. */
function findSidewaysScrolling() {
  return [...document.querySelectorAll('.state *')]
    .filter(element => {
      const { display, flexDirection, overflowX } = getComputedStyle(element);
      const isRow = display === 'flex' && flexDirection === 'row';
      const scrolls =
        /auto|scroll/.test(overflowX) && element.scrollWidth > element.clientWidth + 1;
      return scrolls && !isRow;
    })
    .map(({ outerHTML }) => outerHTML);
}

test('all fixtures draw without an error on the console, and can be read and heard, in both themes', async () => {
  const { browser, addressOf, end } = await startFixtures({ headless: true });
  // The German words are the longest.
  for (const [theme, locale] of [
    ['dark', 'en'],
    ['light', 'de'],
  ]) {
    const page = await browser.newPage();
    expect(await loadFixtures(page, addressOf('', theme, locale))).toEqual([]);
    // What the searches below look through.
    for (const sight of ['.state > *', '.state button', '.bubble .bubble-time']) {
      expect([sight, await page.$(sight)]).not.toEqual([sight, null]);
    }
    expect(await page.evaluate(findFaintTexts)).toEqual([]);
    expect(await page.evaluate(findCoveredTimes)).toEqual([]);
    expect(await findNamelessControls(page)).toEqual([]);
    expect(await page.evaluate(findSidewaysScrolling)).toEqual([]);
  }
  await end();
});
