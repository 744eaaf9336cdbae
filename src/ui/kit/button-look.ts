/** The shapes and roles of buttons. Each value is the class that gives the look. */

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

export enum MivraButtonColor {
  Primary = 'primary',
  Secondary = 'secondary',
  Danger = 'danger',
  Red = 'red',
  Success = 'success',
  Enable = 'enable',
  Green = 'green',
  White = 'white',
  Warning = 'warning',
  Disable = 'disable',
  None = '',
}
