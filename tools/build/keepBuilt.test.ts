/*
 * Runs keepBuilt on a real temporary folder, with a build that counts its calls, to check when it
 * builds again.
 */
import { mkdtemp, readFile, rename, rm, writeFile } from "node:fs/promises";
import { tmpdir } from "node:os";
import { join } from "node:path";
import { expect, onTestFinished, test, vi } from "vitest";
import { keepBuilt } from "./keepBuilt.ts";

test("a page is built anew after each change, also of a file that was replaced before", async () => {
  const folder = await mkdtemp(join(tmpdir(), "built-"));
  onTestFinished(() => rm(folder, { recursive: true }));
  const source = join(folder, "source.ts");
  // The rename puts a file with another inode in the old one's place.
  const replace = async (content: string) => {
    await writeFile(`${source}.new`, content);
    await rename(`${source}.new`, source);
  };
  await writeFile(source, "first");
  const build = vi.fn(async () => new Map([["/index.html", await readFile(source)]]));
  const getFiles = await keepBuilt(build, folder);
  const read = async () => (await getFiles("/")).get("/index.html")?.toString();

  expect(await read()).toBe("first");
  for (const content of ["second", "third", "fourth"]) {
    await replace(content);
    expect(await read()).toBe(content);
  }
  await writeFile(join(folder, "source.test.ts"), "");
  await read();
  // One build at the start and one for each of the three replacements: test files aren't served,
  // so the last read finds the same state.
  expect(build).toHaveBeenCalledTimes(4);
});
