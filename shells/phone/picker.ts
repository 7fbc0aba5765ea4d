/** Simulates the phone's list of files with the browser's file dialog, which gives paths of this computer. */
import type { Pipe } from '../desktop/pipe.ts';

const ACCEPTED: Record<string, string> = { pdf: 'application/pdf', any: '', picture: 'image/*', video: 'video/*' };

function choose(accept: string, multiple: boolean) {
  const input = document.createElement('input');
  Object.assign(input, { type: 'file', accept, multiple });
  return new Promise((resolve) => {
    input.onchange = () => resolve([...(input.files ?? [])]);
    input.oncancel = () => resolve([]);
    input.click();
  });
}

/** Lets the user choose files in the browser's dialog. Resolves with their paths, or with null if the user cancels. */
export async function pickFiles(
  pipe: Pipe,
  session: string,
  kind: string,
  multiple: boolean,
): Promise<string[] | null> {
  const accept = ACCEPTED[kind] ?? 'image/*,video/*';
  const { result } = await pipe.send(
    'Runtime.evaluate',
    {
      expression: `(${choose.toString()})(${JSON.stringify(accept)}, ${multiple})`,
      awaitPromise: true,
      userGesture: true,
    },
    session,
  );
  const { result: files } = await pipe.send(
    'Runtime.getProperties',
    { objectId: result.objectId, ownProperties: true },
    session,
  );
  const objects = files
    .filter(({ name }: { name: string }) => /^\d+$/.test(name))
    .map((entry: any) => entry.value.objectId);
  const paths = await Promise.all(
    objects.map(async (objectId: string) => (await pipe.send('DOM.getFileInfo', { objectId }, session)).path),
  );
  return paths.length > 0 ? paths : null;
}
