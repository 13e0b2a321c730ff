/**
 * The whole of an answer, which fails once it is longer than this, in bytes. Any post can make the client ask a stranger's
 * server, and a few compressed bytes can become more than the page has room for.
 */
export async function limitAnswer(answer: Response, longest: number): Promise<Response> {
  const pieces: Uint8Array<ArrayBuffer>[] = [];
  let left = longest;
  // Not by a stream of our own: Chromium would call whatever goes wrong in it, a timeout too, a network that has failed.
  const reader = answer.body?.getReader();
  for (let piece = await reader?.read(); piece?.value; piece = await reader?.read()) {
    left -= piece.value.length;
    if (left < 0) {
      void reader?.cancel().catch(() => {});
      throw new RangeError("The answer is too long");
    }
    pieces.push(piece.value);
  }
  const { status, headers } = answer;
  // Some answers may have no body, not even an empty one.
  return new Response(pieces.length > 0 ? new Blob(pieces) : null, { status, headers });
}
