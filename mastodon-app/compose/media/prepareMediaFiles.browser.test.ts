/*
 * Checks that readFile still delivers the bytes of a file whose first read was cut off.
 */
import { expect, it, vi } from "vitest";
import { readFile } from "./prepareMediaFiles.ts";

it("a file that was chosen while the next page was awaited is there when its user has stayed after all", async () => {
  const cutOff = () => Promise.reject(new DOMException("The I/O read operation failed.", "NotReadableError"));
  // Safari lets a page read nothing then.
  const check = vi.spyOn(Blob.prototype, "text").mockImplementationOnce(cutOff);
  const file = new File(["abc"], "sea.png", { type: "image/png" });
  // Fails once and then reads for real, so the bytes expected below can only come from a second
  // attempt.
  vi.spyOn(file, "arrayBuffer").mockImplementationOnce(cutOff);
  expect(await readFile(file)).toMatchObject({
    fileName: "sea.png",
    fileData: new TextEncoder().encode("abc").buffer,
  });
  check.mockRestore();
});
