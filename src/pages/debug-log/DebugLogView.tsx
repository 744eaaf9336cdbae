/** Shows the whole log and saves it to the desktop. */
import { useEffect, useState } from 'react';
import { getCommitHash } from '../../shell/page/window-info';
import { useEscape } from '../../ui/kit/use-escape';
import { fetchLog } from '../page-logger';
import { closeDebugLog, getOSRelease, saveLog } from './bridge';

/** No loading text is longer, every fetched log is. */
const LONGEST_LOADING_TEXT = 20;

export function DebugLogView() {
  const [text, setText] = useState(i18n('loading'));
  useEscape(closeDebugLog);

  useEffect(() => {
    const system = `Operating System: ${getOSRelease()}`;
    const commitHash = getCommitHash();
    const commit = commitHash ? `Commit Hash: ${commitHash}` : '';
    fetchLog().then(
      log => setText(`${system} ${commit} ${log}`),
      error => console.error('Could not fetch the log', error),
    );
  }, []);

  function save() {
    if (text.length <= LONGEST_LOADING_TEXT) {
      return;
    }
    saveLog(text);
    closeDebugLog();
  }

  return (
    <main className="debug-log">
      <header>
        <h1>{i18n('debugLog')}</h1>
        <button type="button" aria-label="close debug log" onClick={closeDebugLog}>
          ×
        </button>
      </header>
      <p>{i18n('debugLogExplanation')}</p>
      <textarea rows={10} readOnly spellCheck={false} aria-label={i18n('debugLog')} value={text} />
      <button type="button" className="button primary" onClick={save}>
        {i18n('saveLogToDesktop')}
      </button>
    </main>
  );
}
