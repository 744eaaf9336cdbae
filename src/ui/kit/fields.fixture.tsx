import type { Fixtures } from '../../../tests/fixtures/fixtures';
import { MivraIdEditable } from './MivraIdEditable';
import { MivraInput } from './MivraInput';

const column = { display: 'grid', gap: 14, maxWidth: 400, padding: 14 } as const;

export default {
  'an empty field, a wrong one, a disabled one': () => (
    <div style={column}>
      <MivraInput placeholder="Password" type="password" enableShowHide />
      <MivraInput placeholder="Password" error="The old password you entered is incorrect" />
      <MivraInput placeholder="Password" disabled />
    </div>
  ),
  'a label above what was typed': () => (
    <div style={column}>
      <MivraInput
        label="Name"
        placeholder="Name"
        value="Maren"
        onValueChanged={() => {}}
        // It counts as typed once the field was left.
        ref={input => {
          input?.focus();
          input?.blur();
        }}
      />
    </div>
  ),
  'areas for ids': () => (
    <div style={column}>
      <MivraIdEditable editable placeholder="Enter Mivra ID or VYN" />
      <MivraIdEditable aria-label="Mivra ID" value={`c7${'0f1e2d3c'.repeat(8)}`} />
      <MivraIdEditable editable isGroup placeholder="Secret Group Name" />
    </div>
  ),
} satisfies Fixtures;
