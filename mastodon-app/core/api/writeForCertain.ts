/**
 * What got no answer may have been done all the same: asked for once more, the server tells. For what can be repeated. A
 * server that was silent for minutes isn't waited for again.
 */
export async function writeForCertain<Answer>(write: () => PromiseLike<Answer>): Promise<Answer> {
  try {
    return await write();
  } catch (error) {
    if (!(error instanceof TypeError)) throw error;
    return write();
  }
}
