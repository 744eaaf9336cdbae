/** How many of the window's pixels, in which events tell their place, one pixel of the styles takes. */
export const getWindowZoom = (): number => document.documentElement.currentCSSZoom ?? 1;
