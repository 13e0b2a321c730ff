/**
 * An answer that fails once it is longer than this, in bytes. Any post can make the client ask a stranger's server, and a
 * few compressed bytes can become more than the page has room for.
 */
export function limitAnswer(answer: Response, longest: number): Response {
  let left = longest;
  const count = new TransformStream<Uint8Array<ArrayBuffer>, Uint8Array<ArrayBuffer>>({
    transform(piece, stream) {
      left -= piece.length;
      if (left >= 0) stream.enqueue(piece);
      else stream.error(new RangeError("The answer is too long"));
    },
  });
  return new Response(answer.body?.pipeThrough(count), answer);
}
