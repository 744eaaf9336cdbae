import { type Fixtures, row } from '../../../tests/fixtures/fixtures';
import { MivraButton, MivraButtonColor, MivraButtonType } from './MivraButton';

const { Default, DefaultOutline, Brand, Medium } = MivraButtonType;
const { Primary, Secondary, Danger, Red, Success, Enable } = MivraButtonColor;

const all = (disabled: boolean) =>
  [Default, Brand, Medium].map(buttonType => (
    <div key={buttonType} style={row}>
      {[Primary, Secondary, Danger, Red, Success, Enable].map(buttonColor => (
        <MivraButton
          key={buttonColor}
          text={buttonColor}
          buttonType={buttonType}
          buttonColor={buttonColor}
          disabled={disabled}
        />
      ))}
    </div>
  ));

export default {
  'every shape and role': () => all(false),
  disabled: () => all(true),
  'with an icon, an outline, or neither': () => (
    <div style={row}>
      <MivraButton
        text="Show ID"
        buttonType={Brand}
        iconType="KeyboardBackspaceArrow"
        iconSize={22}
      />
      <MivraButton text="Outline" buttonType={DefaultOutline} />
      <MivraButton text="Outline" buttonType={DefaultOutline} disabled />
      <MivraButton icon>bare</MivraButton>
    </div>
  ),
} satisfies Fixtures;
