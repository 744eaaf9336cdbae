/** Asks once more before everything on this device is erased. */
import { useEffect, useRef } from 'react';
import { clearLocalData } from './bridge';
import { WarningIcon } from './pictures';

export function ClearDataView({ onCancel }: { readonly onCancel: () => void }) {
  const cancelButton = useRef<HTMLButtonElement>(null);
  useEffect(() => cancelButton.current?.focus(), []);

  return (
    <main className="password-prompt">
      <section className="clear-data">
        <WarningIcon />
        <div>
          <h1>{i18n('clearAllData')}</h1>
          <p>{i18n('deleteAccountWarning')}</p>
        </div>
      </section>
      <div className="buttons">
        <button ref={cancelButton} type="button" className="button" onClick={onCancel}>
          {i18n('cancel')}
        </button>
        <button type="button" className="button danger" onClick={clearLocalData}>
          {i18n('clearAllData')}
        </button>
      </div>
    </main>
  );
}
