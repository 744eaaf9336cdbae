/** Fills in which program this is and where its maker's pages are. */
import { requestSync, send } from '../../shell/page/connection';
import {
  getAppInstance,
  getCommitHash,
  getEnvironment,
  getVersion,
  titleOf,
} from '../../shell/page/window-info';
import '../../ui/theme/fonts.css';
import { closeAbout } from './bridge';

fill('.version', `v${getVersion()}`);
fill('.commitHash', getCommitHash() ?? '');
fill('.environment', titleOf('', getEnvironment(), getAppInstance()));

const { links } = requestSync('getNetwork');
link('.website', links.website);
link('.privacy', links.privacy);
link('.terms', links.terms);

window.addEventListener('keydown', ({ key }) => {
  if (key === 'Escape') {
    closeAbout();
  }
});

function fill(selector: string, text: string): void {
  const field = document.querySelector(selector);
  if (field) {
    field.textContent = text;
  }
}

/** A link without an address stays hidden. */
function link(selector: string, address: string): void {
  const button = document.querySelector<HTMLButtonElement>(selector);
  if (button && address) {
    button.title = address;
    button.addEventListener('click', () => send('openExternal', address));
    button.hidden = false;
  }
}
