/** Tells that this version of the program works so far. A view that fails never gets here. */
import { type ReactNode, useEffect } from 'react';
import { send } from '../shell/page/connection';

export function FirstScreen({ children }: { readonly children: ReactNode }) {
  useEffect(() => send('started'), []);
  return children;
}
