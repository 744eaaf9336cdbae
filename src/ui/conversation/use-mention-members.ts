/** Keeps the store's list of those who can be mentioned in the open room: whoever wrote there lately. */
import { useEffect } from 'react';
import { useDispatch } from 'react-redux';
import { DURATION } from '../../core/constants';
import { log } from '../../core/log';
import { Data } from '../../data/data';
import { getConversationController } from '../../messaging/conversations/controller';
import { updateMentionsMembers } from '../../state/conversations';
import { useIsPublic } from '../../state/hooks';
import { NAMELESS } from '../composer/mention-candidates';

/**
 * Outside a public room nothing is read or dispatched. Another conversation ends the old timer and
 * starts afresh.
 */
export function useMentionMembers(conversationKey: string): void {
  const dispatch = useDispatch();
  const isRoom = useIsPublic(conversationKey);
  useEffect(() => {
    if (!isRoom) {
      return;
    }
    let isOpen = true;
    // Even an empty room gives `[]`, which differs from the empty string, so the first refresh
    // always dispatches and replaces the former room's members.
    let known = '';
    async function refresh() {
      const start = Date.now();
      const ids = await Data.getPubkeysInPublicConversation(conversationKey);
      const members = ids.map(toMember);
      const news = JSON.stringify(members);
      // Checked after the reading, since the room may have been left meanwhile. An unchanged list
      // is not dispatched, which spares the components that use it a render.
      if (!isOpen || news === known) {
        return;
      }
      known = news;
      log.debug(
        `[perf] getPubkeysInPublicConversation returned '${ids.length}' members in ${Date.now() - start}ms`,
      );
      dispatch(updateMentionsMembers(members));
    }
    // A failed reading is logged and the timer goes on, so the next round tries again.
    const refreshSafely = () =>
      refresh().catch(error => log.error('The members to mention are not known:', error));
    refreshSafely();
    const timer = setInterval(refreshSafely, DURATION.MINUTES);
    return () => {
      isOpen = false;
      clearInterval(timer);
    };
  }, [conversationKey, isRoom, dispatch]);
}

/**
 * With `||` an empty name also falls back to `NAMELESS`, as does an account that the controller
 * does not know.
 */
const toMember = (id: string) => ({
  id,
  authorProfileName: getConversationController().get(id)?.getProfileName() || NAMELESS,
});
