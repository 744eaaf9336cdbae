/** Signs up without the screens. */
import { generateAccount, signUp } from '../../../src/messaging/account/registration';

/** Gives the account's id. */
export async function register(displayName: string): Promise<string> {
  const { id, recoveryPhrase } = await generateAccount();
  if (!(await signUp({ displayName, generatedRecoveryPhrase: recoveryPhrase }))) {
    throw new Error('The registration failed');
  }
  return id;
}
