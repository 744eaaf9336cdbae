/** Lets the user write a line about one of several staged pictures. */
import { useState } from 'react';
import { useDispatch } from 'react-redux';
import { styled } from 'styled-components';
import { isVideoTypeSupported } from '../../../messaging/attachments/kinds';
import { captionStagedAttachment, type StagedAttachment } from '../../../state/staged-attachments';
import { ToastUtils } from '../../../state/toasts';
import { useDisableDrag } from '../../../state/view-hooks';
import { MivraIconButton } from '../../icons';
import { MivraButton, MivraButtonType } from '../../kit/MivraButton';
import { MivraInput } from '../../kit/MivraInput';
import { Layer } from '../../kit/MivraWrapperModal';
import { useDialog } from '../../kit/use-dialog';
import { videoControls } from '../../media/LightBoxObject';
import { useObjectUrl } from '../../media/use-object-url';

interface Props {
  readonly conversationKey: string;
  readonly attachment: StagedAttachment;
  readonly onClose: () => void;
}

/**
 * The field alone keeps to this length; save hands on what it holds without measuring it again.
 */
const MAX_LENGTH = 200;

/**
 * What is typed stays in this component until save dispatches it. Closing by the picture or by the
 * exit button calls onClose without a dispatch, so the caption in the store stays as it was.
 */
export function CaptionEditor({ conversationKey, attachment, onClose }: Props) {
  const { fileName: filename, contentType, file } = attachment;
  const dispatch = useDispatch();
  // The stored caption is read on mount only. Were another attachment passed to a mounted editor,
  // the field would keep the text of the former one, so the editor has to be unmounted between two
  // files.
  const [caption, setCaption] = useState(attachment.caption ?? '');
  // The staged preview is small.
  const url = useObjectUrl(file);
  const dialog = useDialog(onClose);
  const disableDrag = useDisableDrag();

  // Serves both the Enter key and the button. The action names the picture by conversation and
  // file name, not by its File object, so the name has to be the one under which it was staged.
  function save() {
    dispatch(captionStagedAttachment({ conversationKey, filename, caption }));
    ToastUtils.pushToastInfo('saved', i18n('saved'));
    onClose();
  }
  return (
    <Editor {...dialog} aria-label={i18n('addACaption')}>
      {isVideoTypeSupported(contentType) ? (
        <video src={url} {...videoControls} />
      ) : (
        <button type="button" aria-label={i18n('close')} onClick={onClose}>
          <img src={url} alt={i18n('imageAttachmentAlt')} onDragStart={disableDrag} />
        </button>
      )}
      <div className="bar">
        <MivraInput
          autoFocus
          maxLength={MAX_LENGTH}
          placeholder={i18n('addACaption')}
          value={caption}
          onValueChanged={setCaption}
          onEnterPressed={save}
        />
        <MivraButton
          text={i18n('save')}
          buttonType={MivraButtonType.Brand}
          disabled={caption === ''}
          onClick={save}
        />
      </div>
      <span className="close">
        <MivraIconButton
          iconType="exit"
          iconSize="large"
          aria-label={i18n('close')}
          onClick={onClose}
        />
      </span>
    </Editor>
  );
}

/**
 * The cq units measure the container around the layer, which leaves room for the bar under a tall
 * picture. The bar takes 80% of the width up to 600px: 400px in a container of 500px, and 600px
 * from 750px on.
 */
const Editor = styled(Layer)`
  background: #000c;
  flex-direction: column;
  gap: 20px;
  outline: 0;

  > button {
    background: none;
    border: 0;
    line-height: 0;
    padding: 0;
  }
  img,
  video {
    max-height: 70cqh;
    max-width: 80cqw;
  }
  > .bar {
    display: flex;
    gap: 14px;
    width: min(600px, 80cqw);
  }
  > .close {
    position: absolute;
    inset-inline-end: 23px;
    top: 20px;

    button {
      color: #fff;
    }
  }
`;
