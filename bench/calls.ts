/** From "accept" to the first sound of a call. */
import { writeFile } from 'node:fs/promises';
import path from 'node:path';
import { createAccount, startUser, type User } from '../tests/road/support/accounts';
import { createInspectableBrowser } from '../tests/road/support/inspector';
import { startNetwork } from '../tests/road/support/program';
import { makeWav } from '../tests/support/wav';
import type { BenchGroup } from './harness';
import { prepareProgram } from './program';

export async function calls(): Promise<BenchGroup> {
  const end = await prepareProgram();
  const network = await startNetwork();
  const start = async (name: 'Alice' | 'Bob'): Promise<User> => {
    const account = await createAccount(name, network);
    return startUser(account, { MIVRA_BROWSER: await createHummingBrowser(account.home) });
  };
  const [alice, bob] = await Promise.all([start('Alice'), start('Bob')]);
  const names = { [alice.id]: 'Alice', [bob.id]: 'Bob' };
  for (const { program, page } of [alice, bob]) {
    await program.run(
      page,
      async ({ messenger, calls }, names) => {
        await messenger.meet(names);
        await calls.prepare();
      },
      names,
    );
  }
  await bob.program.run(bob.page, ({ connection }) => connection.send('openAbout'));
  const otherPage = await bob.program.page('about');
  await otherPage.evaluate(offerBareCalls);
  return {
    cases: [
      {
        work: 'from "accept" to the first sound, beside a bare connection between two pages',
        aim: 1.5,
        runs: 5,
        beforeEach: async () => {
          await alice.program.run(
            alice.page,
            async ({ calls, callMeasures }, id) => {
              await callMeasures.waitForEnd();
              void calls.CallManager.USER_callRecipient(id);
            },
            bob.id,
          );
          await bob.program.run(bob.page, ({ callMeasures }) => callMeasures.waitForCall());
        },
        ours: () =>
          bob.program.run(
            bob.page,
            ({ callMeasures }, id) => callMeasures.acceptAndListen(id),
            alice.id,
          ),
        floor: () =>
          bob.program.run(bob.page, ({ callMeasures }) => callMeasures.acceptBareAndListen()),
      },
    ],
    end,
  };
}

/** Its microphone hears one tone all the time. */
async function createHummingBrowser(home: string): Promise<string> {
  const rate = 48_000;
  const samples = Int16Array.from({ length: rate }, (_, index) =>
    Math.round(20_000 * Math.sin((2 * Math.PI * 440 * index) / rate)),
  );
  const file = path.join(home, 'tone.wav');
  await writeFile(file, makeWav(samples, rate).stream());
  return createInspectableBrowser(
    home,
    `--use-fake-device-for-media-stream --use-file-for-fake-audio-capture=${file}`,
  );
}

/** Runs in the page that calls: `call-measures.ts` is the other end. The microphone opens once there is a connection. */
function offerBareCalls(): void {
  const otherPage = new BroadcastChannel('bare call');
  let connection: RTCPeerConnection;
  const offer = async () => {
    connection = new RTCPeerConnection();
    const { sender } = connection.addTransceiver('audio');
    const gathered = new Promise(resolve => {
      connection.onicecandidate = ({ candidate }) => candidate || resolve(undefined);
    });
    connection.onconnectionstatechange = async () => {
      if (connection.connectionState === 'connected') {
        const stream = await navigator.mediaDevices.getUserMedia({ audio: true });
        await sender.replaceTrack(stream.getAudioTracks()[0] ?? null);
      }
    };
    await connection.setLocalDescription();
    await gathered;
    otherPage.postMessage(connection.localDescription?.toJSON());
  };
  otherPage.onmessage = async ({ data }) => {
    if (data === 'offer') {
      await offer();
    } else if (data === 'end') {
      connection.getSenders()[0]?.track?.stop();
      connection.close();
    } else if (data?.type === 'answer') {
      await connection.setRemoteDescription(data);
    } else if (data) {
      await connection.addIceCandidate(data);
    }
  };
}
