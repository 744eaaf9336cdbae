/** Fetches the preview of the first link that the user writes. Whoever has previews switched off asks no site. */
import { useEffect, useState, useSyncExternalStore } from 'react';
import { findLinks } from '../../../core/links';
import { log } from '../../../core/log';
import { settings } from '../../../data/settings';
import { getPreview, type LinkPreview } from '../../../messaging/actions/get-preview';
import { getDraftForConversation, subscribeToDrafts } from '../../../state/drafts';
import { useSetting } from '../../../state/use-setting';
import { cleanMentions } from '../editor/mention-form';

export const LINK_PREVIEW_TIMEOUT = 20_000;
/** A silent site is asked once more. */
const ATTEMPTS = 2;
/** Who still types a link does not want each beginning of it fetched. */
const TYPING_PAUSE_MS = 500;

export interface StagedLinkPreview extends Partial<LinkPreview> {
  readonly url: string;
  readonly isLoaded: boolean;
}

/** While something hides the preview it stays as it is, and nothing is fetched. */
export function useLinkPreview(conversationKey: string, isHidden: boolean) {
  const firstLink = useFirstLink(conversationKey);
  const [closed, close] = useState<string>();
  const [link, setLink] = useState<string>();
  const [staged, setStaged] = useState<StagedLinkPreview>();
  if (closed && closed !== firstLink) {
    close(undefined);
  }
  const wanted = firstLink === closed ? undefined : firstLink;
  if (!isHidden && link !== wanted) {
    setLink(wanted);
    setStaged(undefined);
  }

  useEffect(() => {
    if (!link) {
      return;
    }
    const controller = new AbortController();
    const timer = setTimeout(async () => {
      setStaged({ url: link, isLoaded: false });
      const preview = await load(link, controller.signal);
      if (!controller.signal.aborted) {
        setStaged({ url: link, ...preview, isLoaded: true });
      }
    }, TYPING_PAUSE_MS);
    return () => {
      clearTimeout(timer);
      controller.abort();
    };
  }, [link]);

  return { staged, close: () => close(firstLink) };
}

/** Gives nothing for a link without a preview. */
async function load(link: string, signal: AbortSignal): Promise<LinkPreview | undefined> {
  for (let attempt = 1; attempt <= ATTEMPTS && !signal.aborted; attempt += 1) {
    const timeout = new AbortController();
    const timer = setTimeout(() => timeout.abort(), LINK_PREVIEW_TIMEOUT);
    try {
      return await getPreview(link, AbortSignal.any([signal, timeout.signal]));
    } catch (error) {
      log.warn('fetch link preview:', error);
      if (!timeout.signal.aborted) {
        break;
      }
    } finally {
      clearTimeout(timer);
    }
  }
  return undefined;
}

function useFirstLink(conversationKey: string): string | undefined {
  const isOn = useSetting(settings.linkPreviews);
  const [find] = useState(createFinder);
  return useSyncExternalStore(subscribeToDrafts, () =>
    isOn ? find(getDraftForConversation(conversationKey)) : undefined,
  );
}

/** Looks again only at another text. */
function createFinder() {
  let last: { readonly draft: string; readonly link: string | undefined } | undefined;
  return (draft: string): string | undefined => {
    if (last?.draft !== draft) {
      last = { draft, link: findLinks(cleanMentions(draft))[0] };
    }
    return last.link;
  };
}
