/** The conversations of this window: loads them, makes new ones and deletes them. */
import type { ConversationType } from '../../data/conversation-record';
import type { ConversationModel } from './conversation';
import { getConversation, getConversationUnsafe } from './registry';

export class ConversationController {
  async load(): Promise<void> {
    throw new Error('not built yet');
  }

  loadPromise(): Promise<void> | undefined {
    throw new Error('not built yet');
  }

  /** Fails before the stored conversations are loaded. */
  get(id: string): ConversationModel | undefined {
    return getConversation(id);
  }

  getOrThrow(id: string): ConversationModel {
    const conversation = this.get(id);
    if (!conversation) {
      throw new Error(`Conversation ${id} does not exist on getConversationController().get()`);
    }
    return conversation;
  }

  getUnsafe(id: string): ConversationModel | undefined {
    return getConversationUnsafe(id);
  }

  /** Gives a new conversation before it is stored. */
  getOrCreate(_id: string, _type: ConversationType): ConversationModel {
    throw new Error('not built yet');
  }

  async getOrCreateAndWait(
    _id: string | { readonly key: string },
    _type: ConversationType,
  ): Promise<ConversationModel> {
    throw new Error('not built yet');
  }

  getConversations(): ConversationModel[] {
    throw new Error('not built yet');
  }

  isMediumGroup(_id: string): boolean {
    throw new Error('not built yet');
  }

  getContactProfileNameOrShortenedPubKey(_pubKey: string): string {
    throw new Error('not built yet');
  }

  getContactProfileNameOrFullPubKey(_pubKey: string): string {
    throw new Error('not built yet');
  }

  /** Deletes a contact, group or room with everything in it. */
  async deleteContact(_id: string): Promise<void> {
    throw new Error('not built yet');
  }

  /** Forgets the model only. */
  unsafeDelete(_conversation: ConversationModel): void {
    throw new Error('not built yet');
  }

  reset(): void {
    throw new Error('not built yet');
  }
}

let controller: ConversationController | undefined;

export function getConversationController(): ConversationController {
  controller ??= new ConversationController();
  return controller;
}
