/** Bytes. The longest lists of names are smaller, and what is much larger stops the page while it is read. */
const MAX_SIZE = 10_000_000;

/** What a stranger's server answers. Fails when that is too long, as soon as it is. */
export async function readJson(response: Response): Promise<unknown> {
  const reader = response.body?.getReader();
  const decoder = new TextDecoder();
  let text = "";
  let size = 0;
  for (let part = await reader?.read(); part && !part.done; part = await reader?.read()) {
    size += part.value.length;
    if (size > MAX_SIZE) {
      void reader?.cancel().catch(() => {});
      throw new Error("The server's answer is too long");
    }
    text += decoder.decode(part.value, { stream: true });
  }
  return JSON.parse(text + decoder.decode());
}
