/** The files that wait in the composer, above the text. */
import { useEffect, useRef, useState } from 'react';
import { useDispatch, useSelector } from 'react-redux';
import { styled } from 'styled-components';
import {
  areAllAttachmentsVisual,
  isImageTypeSupported,
  isVideoTypeSupported,
} from '../../../messaging/attachments/kinds';
import {
  countFilesOnTheirWay,
  removeStagedAttachmentInConversation,
  type StagedAttachment,
} from '../../../state/staged-attachments';
import type { StoreState } from '../../../state/store';
import { MivraIcon } from '../../icons';
import { isMirrored } from '../../kit/reading-direction';
import { Image } from '../../media/Image';
import { CaptionEditor } from './CaptionEditor';
import { StagedGenericAttachment } from './StagedGenericAttachment';

interface Props {
  readonly conversationKey: string;
  readonly attachments: readonly StagedAttachment[];
  readonly onAddAttachment: () => void;
}

/**
 * The add button in Rail and the tile of a generic file repeat these sizes in their styles; change
 * them together.
 */
const IMAGE_WIDTH = 100;
const IMAGE_HEIGHT = 120;

/** Give it the conversation as its key: a caption editor closes with its conversation. */
export function StagedAttachmentList({ conversationKey, attachments, onAddAttachment }: Props) {
  const dispatch = useDispatch();
  // Holds the name, not the attachment, so the editor is always given the entry that is staged
  // now.
  const [captioned, setCaptioned] = useState<string>();
  const onTheirWay = useSelector((state: StoreState) =>
    countFilesOnTheirWay(state, conversationKey),
  );
  // A file that arrives moves from one number to the other: 1 staged and 2 on their way make 3,
  // and so do 2 and 1. If both change in one render, the rail does not jump.
  const count = attachments.length + onTheirWay;
  const rail = useRef<HTMLDivElement>(null);
  // Starts at 0, so a list that is mounted with files already staged scrolls to its end too. As a
  // ref it causes no further render.
  const countBefore = useRef(0);
  // Runs after the new tiles are in the document, so scrollWidth includes them. A removal lowers
  // the count and leaves the rail where the user had scrolled it.
  useEffect(() => {
    const { current } = rail;
    // In a mirrored layout scrollLeft runs from 0 down into the negative, so a width of 700 asks
    // for -700. The browser stops at the last possible position.
    if (current && count > countBefore.current) {
      // Shows what came last, and the way to add more.
      current.scrollLeft = isMirrored() ? -current.scrollWidth : current.scrollWidth;
    }
    countBefore.current = count;
  }, [count]);
  const edited = attachments.find(({ fileName }) => fileName === captioned);
  // Set while rendering, not in an effect, so React renders anew before anything is shown. In that
  // pass captioned is undefined, which ends the repetition.
  if (captioned && !edited) {
    // It was just sent. The next file may have its name, as pasted pictures do.
    setCaptioned(undefined);
  }
  // Must stay below the hooks, which React needs in the same order in each render, with files or
  // without.
  if (count === 0) {
    return null;
  }
  // Goes by the file name, which is also the React key of a tile; two files of one name in a
  // conversation could not be told apart here.
  const remove = ({ fileName: filename }: StagedAttachment) =>
    dispatch(removeStagedAttachmentInConversation({ conversationKey, filename }));
  return (
    <>
      <Rail
        ref={rail}
        onWheel={({ currentTarget, deltaY }) => {
          // Turns an upright wheel into a sideways movement, with the sign reversed where the rail
          // runs from right to left.
          currentTarget.scrollLeft += isMirrored() ? -deltaY : deltaY;
        }}
      >
        {attachments.map(attachment => {
          const { fileName, contentType, url } = attachment;
          const isVideo = isVideoTypeSupported(contentType);
          // Some videos have no frame to show.
          return url && (isVideo || isImageTypeSupported(contentType)) ? (
            <Image
              key={fileName}
              attachment={attachment}
              url={url}
              alt={i18n('stagedImageAttachment', fileName)}
              width={IMAGE_WIDTH}
              height={IMAGE_HEIGHT}
              forceSquare
              playIconOverlay={isVideo}
              onClick={attachments.length > 1 ? () => setCaptioned(fileName) : undefined}
              onClickClose={remove}
            />
          ) : (
            <StagedGenericAttachment key={fileName} attachment={attachment} onClose={remove} />
          );
        })}
        {Array.from({ length: onTheirWay }, (_, index) => (
          // biome-ignore lint/suspicious/noArrayIndexKey: they are all alike
          <Image key={index} attachment={{}} alt="" width={IMAGE_WIDTH} height={IMAGE_HEIGHT} />
        ))}
        {attachments.length > 0 && areAllAttachmentsVisual(attachments) && (
          <button type="button" aria-label={i18n('add')} onClick={onAddAttachment}>
            <MivraIcon iconType="circlePlus" iconSize={30} />
          </button>
        )}
      </Rail>
      {edited && (
        <CaptionEditor
          conversationKey={conversationKey}
          attachment={edited}
          onClose={() => setCaptioned(undefined)}
        />
      )}
    </>
  );
}

/**
 * The rail clips what sticks out, so the button draws its focus outline 2px inward. Being flex:
 * none, it keeps its width and the rail scrolls instead.
 */
const Rail = styled.div`
  border-bottom: 1px solid var(--color-mivra-border);
  display: flex;
  gap: 12px;
  margin: 0 14px;
  overflow-x: auto;
  padding: 12px 0;

  > button {
    align-items: center;
    background: none;
    border: 2px dashed var(--color-mivra-border);
    border-radius: 12px;
    color: var(--color-text-subtle);
    cursor: pointer;
    display: flex;
    flex: none;
    height: 120px;
    justify-content: center;
    outline-offset: -2px;
    width: 100px;

    &:hover {
      color: var(--color-text);
    }
  }
`;
