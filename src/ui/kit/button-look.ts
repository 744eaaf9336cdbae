/** The shapes of buttons. Each value is the class that gives the look, as with the roles. */

export enum MivraButtonType {
  Default = 'default',
  DefaultOutline = 'default-outline',
  Brand = 'brand',
  BrandOutline = 'brand-outline',
  Medium = 'medium',
  Square = 'square',
  SquareOutline = 'square-outline',
  Simple = 'simple',
}
