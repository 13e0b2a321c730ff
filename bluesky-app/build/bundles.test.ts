import { expect, test } from "vitest";
import { joinModules } from "./bundles.ts";

const codes = new Map([
  ["cat.ts", 'export const sound = "meow";\nexport class Cat {}'],
  ["dog.ts", 'export const sound = "woof"; export const unused = "bone";'],
  ["pets.ts", 'export * from "./dog.ts";'],
]);

test("a bundle gives what others take and tells apart what two modules call the same", async () => {
  const taken = new Map([
    ["cat.ts", ["Cat", "sound"]],
    ["dog.ts", ["sound"]],
    ["pets.ts", ["sound"]],
  ]);
  const { code, renamed } = await joinModules("/nowhere", taken, codes);
  const bundle: Record<string, unknown> = await import(`data:text/javascript,${encodeURIComponent(code)}`);
  const soundOf = (module: string) => bundle[renamed.get(module)?.get("sound") ?? "sound"];
  expect([...codes.keys()].map(soundOf)).toEqual(["meow", "woof", "woof"]);
  expect(code).not.toContain("bone");
});
