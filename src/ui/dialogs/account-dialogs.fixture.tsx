import type { ReactNode } from 'react';
import type { Fixtures } from '../../../tests/fixtures/fixtures';
import { MivraPasswordDialog } from './MivraPasswordDialog';

const open = (dialog: ReactNode) => <div style={{ height: 600 }}>{dialog}</div>;
const close = () => {};

export default {
  'set a password': () =>
    open(<MivraPasswordDialog passwordAction="set" onOk={close} onClose={close} />),
  'change the password': () =>
    open(<MivraPasswordDialog passwordAction="change" onOk={close} onClose={close} />),
  'remove the password': () =>
    open(<MivraPasswordDialog passwordAction="remove" onOk={close} onClose={close} />),
} satisfies Fixtures;
