import { expect, test } from "vitest";
import { joinModules, nameExports } from "./bundles.ts";

const codes = new Map([
  ["cat.ts", 'export const sound = "meow";\nexport class Cat {}'],
  ["dog.ts", 'export const sound = "woof"; export const unused = "bone";'],
  ["pets.ts", 'export * from "./dog.ts";'],
  ["bird.ts", 'import { tune } from "songs/birds.js"; export const song = tune;'],
  ["songs", 'export const tune = "tweet"; export const title = "Dawn";'],
]);

test("a library that is bundled serves the modules beside it and those outside", async () => {
  const taken = new Map([
    ["bird.ts", ["song"]],
    ["songs", ["title"]],
  ]);
  const code = await joinModules("/nowhere", nameExports(taken), codes);
  expect(await import(`data:text/javascript,${encodeURIComponent(code)}`)).toMatchObject({
    song: "tweet",
    title: "Dawn",
  });
});

test("a bundle gives what others take and tells apart what two modules call the same", async () => {
  const taken = new Map([
    ["cat.ts", ["Cat", "sound"]],
    ["dog.ts", ["sound"]],
    ["pets.ts", ["sound"]],
  ]);
  const names = nameExports(taken);
  const code = await joinModules("/nowhere", names, codes);
  const bundle: Record<string, unknown> = await import(`data:text/javascript,${encodeURIComponent(code)}`);
  const soundOf = (module: string) => bundle[names.get(module)?.get("sound") ?? ""];
  expect([...taken.keys()].map(soundOf)).toEqual(["meow", "woof", "woof"]);
  expect(code).not.toContain("bone");
});
