/*
 * Drives the one audio element through its context, as an item in the window would. A small
 * component inside the provider hands the current player to the tests, which call it and then look
 * at the element and at the id that is playing. Every test gets a newly rendered provider, with a
 * video beside it as a rival for the sound.
 */
import { act, fireEvent } from '@testing-library/react';
import { beforeEach, expect, test, vi } from 'vitest';
import { makeConversation } from '../../../tests/support/props';
import { render } from '../../../tests/support/render';
import { startingCallWith } from '../../state/calls';
import { conversationAdded } from '../../state/conversations';
import type { MivraStore } from '../../state/store';
import { AudioPlayerProvider, useAudioPlayer } from './AudioPlayer';
import { videoControls } from './LightBoxObject';

/**
 * Replaced whenever Listener renders. Read it anew after each act, since an object kept from
 * before would still have the old id.
 */
let player: ReturnType<typeof useAudioPlayer>;
const audio = () => document.querySelector('audio') as HTMLAudioElement;

function Listener() {
  player = useAudioPlayer();
  return null;
}

let store: MivraStore;

beforeEach(() => {
  ({ store } = render(
    <AudioPlayerProvider>
      <Listener />
      <video {...videoControls} />
    </AudioPlayerProvider>,
  ));
  vi.spyOn(audio(), 'play').mockResolvedValue();
});

test('another item resets the one before; the same one goes on where it was', () => {
  // Belongs to this test alone: the last reset function outlives the provider, and the next test
  // to play something will call it.
  const resets: string[] = [];
  const play = (id: string) => act(() => player.playAudio(id, `blob:${id}`, () => resets.push(id)));
  play('a');
  act(() => player.seekTo(3));
  act(() => player.pauseAudio());
  play('a');
  // The address is the same, so the player neither calls a reset nor touches the position, which
  // stays at 3.
  expect([resets, player.currentPlayingId, audio().currentTime]).toEqual([[], 'a', 3]);
  play('b');
  expect([resets, player.currentPlayingId]).toEqual([['a'], 'b']);
  // Its source is gone then, so that it starts from the beginning.
  fireEvent.ended(audio());
  expect(player.currentPlayingId).toBeUndefined();
  play('b');
  // The end removed the source, so even the same item counts as a new one and its own earlier
  // reset is called.
  expect([resets, player.currentPlayingId]).toEqual([['a', 'b'], 'b']);
});

test('an item whose address has changed goes on where it was, another one begins anew', () => {
  // As browsers do.
  vi.spyOn(audio(), 'src', 'set').mockImplementation(function load(this: HTMLAudioElement, src) {
    // The player compares the attribute, which the replaced setter would no longer write by
    // itself.
    this.setAttribute('src', src);
    this.currentTime = 0;
    this.playbackRate = this.defaultPlaybackRate;
  });
  const play = (id: string, src: string) => act(() => player.playAudio(id, src, () => {}));
  play('a', 'blob:old');
  audio().playbackRate = 2;
  act(() => player.seekTo(3));
  play('a', 'blob:new');
  // Loading has set 0 and 1, so 3 and 2 can only come from the player, which restores them for an
  // unchanged id.
  expect([audio().currentTime, audio().playbackRate]).toEqual([3, 2]);
  play('b', 'blob:b');
  expect([audio().currentTime, audio().playbackRate]).toEqual([0, 1]);
});

test('a refused start is no error for who asked for it', async () => {
  const warn = vi.spyOn(console, 'warn').mockImplementation(() => {});
  vi.mocked(audio().play).mockRejectedValue(new Error('not allowed'));
  // The asynchronous act lets the rejection arrive at its handler before the checks.
  await act(async () => player.playAudio('a', 'blob:a', () => {}));
  expect(warn).toHaveBeenCalledOnce();
  expect(player.currentPlayingId).toBe('a');
});

test('a voice note pauses as a film begins', () => {
  const pause = vi.spyOn(audio(), 'pause');
  fireEvent.play(audio());
  fireEvent.play(document.querySelector('video') as HTMLVideoElement);
  // Exactly once: the start of the audio itself must not pause it, only that of the video.
  expect(pause).toHaveBeenCalledOnce();
});

test('a voice note pauses as a call begins', () => {
  const pause = vi.spyOn(audio(), 'pause');
  const pubkey = 'c7a';
  store.dispatch(conversationAdded({ id: pubkey, data: makeConversation({ id: pubkey }) }));
  // The pause comes from an effect, which act runs before the check.
  act(() => void store.dispatch(startingCallWith({ pubkey })));
  expect(pause).toHaveBeenCalledOnce();
});
