/** Rejects when no answer has come after so many ms: whoever else has to answer must not hold up the client for ever. */
export async function inTime<Answer>(answer: Promise<Answer>, limit: number) {
  let timer: number | undefined;
  const silence = new Promise<never>((_, reject) => {
    timer = window.setTimeout(() => reject(new Error('no answer in time')), limit);
  });
  return Promise.race([answer, silence]).finally(() => clearTimeout(timer));
}

/** As `inTime`, but goes on without an answer that hasn't come by then. Rejects only with the answer's own failure. */
export async function atMost(answer: Promise<unknown>, limit: number) {
  let timer: number | undefined;
  const silence = new Promise<void>((resolve) => {
    timer = window.setTimeout(resolve, limit);
  });
  await Promise.race([answer, silence]).finally(() => clearTimeout(timer));
}
