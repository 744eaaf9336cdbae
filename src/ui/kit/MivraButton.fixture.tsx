import type { Fixtures } from '../../../tests/fixtures/fixtures';
import { MivraButton, MivraButtonColor, MivraButtonType } from './MivraButton';

const all = (disabled: boolean) =>
  Object.values(MivraButtonType).map(buttonType => (
    <p key={buttonType}>
      {Object.values(MivraButtonColor).map(buttonColor => (
        <MivraButton
          key={buttonColor}
          text={`${buttonType} ${buttonColor}`}
          {...{ buttonType, buttonColor, disabled }}
        />
      ))}
    </p>
  ));

export default {
  'every shape and role': () => all(false),
  disabled: () => all(true),
  'with an icon': () => <MivraButton text={i18n('cancel')} iconType="x" iconSize="small" />,
} satisfies Fixtures;
