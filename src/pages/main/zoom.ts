/** The size at which the main window shows everything. */
const DEFAULT_ZOOM = 100;
const SMALL_SCREEN_WIDTH = 1440;
const SMALL_SCREEN_REDUCTION = 15;

/** The stored zoom is in percent; small screens show everything a little smaller. */
export function updateZoomFactor(): void {
  const zoom = (getSettingValue('zoom-factor-setting') as number | undefined) || DEFAULT_ZOOM;
  const reduction = screen.width <= SMALL_SCREEN_WIDTH ? SMALL_SCREEN_REDUCTION : 0;
  setZoomFactor((zoom - reduction) / 100);
}

export function setZoomFactor(factor: number): void {
  document.documentElement.style.zoom = String(factor);
}
