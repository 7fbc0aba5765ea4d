/**
 * Does a step of the start that the client can do without. To bring the client to its user, the host needs only a
 * browser, its pipe and the page. If another step fails, this logs it and resolves with undefined, and the start goes on.
 */
export async function attempt<Result>(what: string, step: () => Result | Promise<Result>): Promise<Result | undefined> {
  try {
    return await step();
  } catch (error) {
    console.warn(`Duru runs without ${what}: ${(error as Error).message}`);
    return undefined;
  }
}
