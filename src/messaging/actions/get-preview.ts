/** What a link leads to, as the composer shows it and as it travels with the message. */
import { isLinkSafeToPreview } from '../../core/links';
import { log } from '../../core/log';
import { OURS } from '../../core/turns';
import { openPageHttpStream } from '../../shell/page/http';
import { describeFile } from '../attachments/file-pictures';
import { fetchLinkPreviewImage, fetchLinkPreviewMetadata } from './fetch-preview';

export interface LinkPreview {
  /** As it is written. */
  readonly url: string;
  readonly title: string;
  /** A small one. */
  readonly image?: Blob;
}

export async function getPreview(url: string, signal: AbortSignal): Promise<LinkPreview> {
  if (!isLinkSafeToPreview(url)) {
    throw new Error('Link not safe for preview');
  }
  log.info('insecureNodeFetch => plaintext for getPreview()');
  const metadata = await fetchLinkPreviewMetadata(openPageHttpStream, url, signal);
  if (!metadata) {
    throw new Error('Could not fetch link preview metadata');
  }
  const { title, imageHref } = metadata;
  if (!imageHref || !isLinkSafeToPreview(imageHref)) {
    return { url, title };
  }
  try {
    return { url, title, image: await getImage(imageHref, signal) };
  } catch (error) {
    log.error('getPreview failed to get image for link preview:', (error as Error).message);
    return { url, title };
  }
}

async function getImage(href: string, signal: AbortSignal): Promise<Blob | undefined> {
  log.info('insecureNodeFetch => plaintext for getPreview()');
  const image = await fetchLinkPreviewImage(openPageHttpStream, href, signal);
  if (!image) {
    throw new Error('Could not fetch link preview image');
  }
  const { contentType, data } = image;
  const blob = new Blob([data as BlobPart], { type: contentType });
  return (await describeFile({ contentType, blob }, OURS))?.thumbnail;
}
