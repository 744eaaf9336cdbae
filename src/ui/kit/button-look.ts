/** The shapes of buttons. Each value is the class that gives the look, as with the roles. */

export enum MivraButtonType {
  Default = 'default',
  Brand = 'brand',
  Medium = 'medium',
  Square = 'square',
}
