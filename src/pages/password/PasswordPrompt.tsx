/** Asks for the application password at start, and offers to erase everything to whoever has forgotten it. */
import { useEffect, useRef, useState } from 'react';
import { sleepFor } from '../../core/promises';
import { onLogin } from './bridge';
import { ClearDataView } from './ClearDataView';
import { PasswordField } from './PasswordField';
import { LockImg } from './pictures';

export const MAX_LOGIN_TRIES = 3;

/** Lets the spinner appear before the main process is busy with the database. */
const LOGIN_DELAY_MS = 100;

export function MivraPasswordPrompt() {
  const [error, setError] = useState('');
  const [errorCount, setErrorCount] = useState(0);
  const [clearDataView, setClearDataView] = useState(false);
  const [loading, setLoading] = useState(false);
  const [isMasked, setIsMasked] = useState(true);
  const field = useRef<HTMLInputElement>(null);

  useEffect(() => {
    if (!loading && !clearDataView) {
      field.current?.focus();
    }
  }, [loading, clearDataView]);

  async function logIn() {
    if (!field.current) {
      return;
    }
    const password = field.current.value.trim();
    setLoading(true);
    await sleepFor(LOGIN_DELAY_MS);
    try {
      await onLogin(password);
    } catch (failure) {
      setErrorCount(count => count + 1);
      setError(failure instanceof Error ? failure.message : String(failure));
    }
    setLoading(false);
  }

  if (clearDataView) {
    return <ClearDataView onCancel={() => setClearDataView(false)} />;
  }

  const hasTriedTooOften = errorCount >= MAX_LOGIN_TRIES;
  return (
    <main className="password-prompt">
      <LockImg />
      <h1>{i18n('passwordViewTitle')}</h1>
      {loading ? (
        <img
          className="spinner"
          src="images/mivra/Load_animation.gif"
          width="150"
          height="150"
          alt=""
          data-testid="loading-spinner"
        />
      ) : (
        <>
          <PasswordField field={field} isMasked={isMasked} onMask={setIsMasked} onEnter={logIn} />
          <div className={hasTriedTooOften ? 'error warning' : 'error'}>
            {error && (
              <span role="alert">{hasTriedTooOften ? i18n('maxPasswordAttempts') : error}</span>
            )}
          </div>
        </>
      )}
      <div className="buttons">
        {hasTriedTooOften && (
          <button
            type="button"
            className="button danger"
            onClick={() => {
              setError('');
              setErrorCount(0);
              setClearDataView(true);
            }}
          >
            {i18n('resetDatabase')}
          </button>
        )}
        <button type="button" className="button primary" onClick={logIn}>
          {i18n('unlock')}
        </button>
      </div>
    </main>
  );
}
