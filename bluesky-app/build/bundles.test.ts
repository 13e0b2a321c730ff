import { expect, test } from "vitest";
import { joinModules } from "./bundles.ts";

const sources = new Map([
  ["cat.ts", 'export const sound = "meow";\nexport class Cat { static twin = () => new Cat(); }'],
  ["dog.ts", 'export const sound = "woof";'],
  ["pets.ts", 'export * from "./dog.ts";'],
]);

test("a bundle tells apart what two modules call the same, and classes keep their names", async () => {
  const { code, renamed } = await joinModules("/nowhere", [...sources.keys()], { sources, codes: sources });
  const bundle: Record<string, unknown> = await import(`data:text/javascript,${encodeURIComponent(code)}`);
  const soundOf = (module: string) => bundle[renamed.get(module)?.get("sound") ?? ""];
  expect([...sources.keys()].map(soundOf)).toEqual(["meow", "woof", "woof"]);
  expect(bundle.Cat).toHaveProperty("name", "Cat");
});
