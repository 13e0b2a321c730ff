import { mkdir, mkdtemp, readdir, readFile, rm, writeFile } from "node:fs/promises";
import { tmpdir } from "node:os";
import { join } from "node:path";
import { expect, onTestFinished, test } from "vitest";
import { createWholeFolder } from "./wholeFolder.ts";

test("a folder that was not filled to the end is filled anew, and of several who fill it at a time one does", async () => {
  const parent = await mkdtemp(join(tmpdir(), "whole-folder-"));
  onTestFinished(() => rm(parent, { recursive: true }));
  const folder = join(parent, "letters");
  // Somebody was ended here.
  await mkdir(`${folder}-begun`);
  const breakOff = async (unfinished: string) => {
    await writeFile(join(unfinished, "a"), "");
    throw new Error("Disk full");
  };
  await expect(createWholeFolder(folder, breakOff)).rejects.toThrow("Disk full");

  const fillWith = (text: string) => async (unfinished: string) => {
    for (const name of ["a", "b"]) await writeFile(join(unfinished, name), text);
  };
  await Promise.all(["1", "2", "3"].map((text) => createWholeFolder(folder, fillWith(text))));
  await createWholeFolder(folder, breakOff);

  const texts = await Promise.all(["a", "b"].map((name) => readFile(join(folder, name), "utf8")));
  expect(new Set(texts).size).toBe(1);
  expect(await readdir(parent)).toEqual(["letters"]);
});
