/** What somebody without any conversation sees first: a way to start one. */
import { useState } from 'react';
import { styled } from 'styled-components';
import { PubKey } from '../../core/pubkey';
import { isVynName, startChat } from '../../messaging/actions/start-chat';
import { ToastUtils } from '../../state/toasts';
import { SmileSymbolIcon } from '../icons/pictures/SmileSymbolIcon';
import { MivraButton } from '../kit/MivraButton';
import { MivraIdEditable } from '../kit/MivraIdEditable';
import { EmptyChatPicture, EmptyPanel } from './MessageView';

export function AddNewContactInEmptyConvo() {
  const [text, setText] = useState('');
  // The very text that was refused, compared with the field on each render: the mark goes at the
  // first change and returns if the same text is typed again.
  const [refused, setRefused] = useState<string>();
  return (
    <EmptyPanel>
      <EmptyChatPicture />
      <Form>
        <h2>
          {i18n('startConversation')}
          <SmileSymbolIcon />
        </h2>
        <MivraIdEditable
          value={text}
          placeholder="Enter Mivra ID or VYN"
          editable
          maxLength={PubKey.PUBKEY_LEN}
          isWrong={text === refused}
          onChange={setText}
        />
        <MivraButton
          text="Let’s Mivra"
          onClick={async () => {
            // Takes the mark away while the next attempt runs.
            setRefused(undefined);
            // Keeps the text as it was at the click, untrimmed, since the field is compared
            // untrimmed. What was typed during the wait is therefore not marked.
            setRefused((await start(text.trim())) ? undefined : text);
          }}
        />
      </Form>
    </EmptyPanel>
  );
}

/** Gives whether the chat is open. */
async function start(text: string): Promise<boolean> {
  if (!text) {
    ToastUtils.pushToastError('invalidPubKey', i18n('invalidPubKey'));
  } else if (text.length !== PubKey.PUBKEY_LEN && !isVynName(text)) {
    // A text of exactly PUBKEY_LEN characters passes here whatever its signs are; one of another
    // length has to be a VYN name.
    ToastUtils.pushToastError('invalidPubKey', i18n('invalidNumberError'));
  } else {
    // A chat that does not open gives false like the two cases above, and the field is marked.
    return startChat(text);
  }
  return false;
}

const Form = styled.div`
  display: grid;
  flex: 0 1 340px;
  gap: 18px;
  min-width: 0;

  h2 {
    align-items: center;
    display: flex;
    gap: 12px;
    margin: 0;
  }
`;
