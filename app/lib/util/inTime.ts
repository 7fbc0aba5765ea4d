/**
 * Rejects when the answer hasn't come after `limit` ms. The client must not wait for ever for a browser, a server or a
 * program.
 */
export async function inTime<Answer>(answer: Promise<Answer>, limit: number) {
  let timer: number | undefined;
  const silence = new Promise<never>((_, reject) => {
    timer = window.setTimeout(() => reject(new Error('no answer in time')), limit);
  });
  return Promise.race([answer, silence]).finally(() => clearTimeout(timer));
}

/**
 * Resolves when the answer has come, or after `limit` ms without an answer. Rejects only when the answer itself has
 * failed.
 */
export async function atMost(answer: Promise<unknown>, limit: number) {
  let timer: number | undefined;
  const silence = new Promise<void>((resolve) => {
    timer = window.setTimeout(resolve, limit);
  });
  await Promise.race([answer, silence]).finally(() => clearTimeout(timer));
}
