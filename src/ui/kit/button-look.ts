/** The shapes of buttons. Each value is the class that gives the look, as with the roles. */

export enum MivraButtonType {
  Default = 'default',
  DefaultOutline = 'default-outline',
  Brand = 'brand',
  Medium = 'medium',
  /** Those from here on get size and look from the screen that uses them. */
  BrandOutline = 'brand-outline',
  Square = 'square',
  SquareOutline = 'square-outline',
  Simple = 'simple',
}
