/**
 * On a busy machine the pages are slower than the tests. Two things that the library which drives them leaves out would
 * then lose a click, or let it hang.
 */
import { ElementHandle } from 'puppeteer-core';
import { ARIAQueryHandler } from 'puppeteer-core/internal/common/AriaQueryHandler.js';

/** Nobody clicks on what a dialog still covers, or on a button that is not enabled yet. Locators try again until it works. */
const { click } = ElementHandle.prototype;
ElementHandle.prototype.click = async function (options) {
  if (!(await this.isIntersectingViewport({ threshold: 1 }))) {
    await this.scrollIntoView();
  }
  if (!(await this.evaluate(takesClick, await this.clickablePoint(options?.offset)))) {
    throw new Error('The element takes no click yet');
  }
  return click.call(this, options);
};

function takesClick(element: Element, { x, y }: { readonly x: number; readonly y: number }) {
  const hit = (element.getRootNode() as Document | ShadowRoot).elementFromPoint(x, y);
  const isHit = element.contains(hit) || (hit?.closest('label') ?? hit)?.contains(element);
  return isHit && !element.closest('[inert], [aria-disabled="true"]');
}

/** A search for names ends for good, without a word, if what it found is gone before the library has taken hold of it. */
const { queryAll } = ARIAQueryHandler;
ARIAQueryHandler.queryAll = async function* (element, selector) {
  try {
    yield* queryAll(element, selector);
  } catch (error) {
    if (!/No node with given id/.test(String(error))) {
      throw error;
    }
  }
};
