import { expect, test } from "vitest";
import { LatestRun } from "./latestRun.ts";

test("only the newest run gives a result; older ones are silent, even when they fail", async () => {
  const runs = new LatestRun();
  const release: (() => void)[] = [];
  const wait = () => new Promise<void>((resolve) => release.push(resolve));
  const results = Promise.all([
    runs.run(() => wait().then(() => "old")),
    runs.run(() => wait().then(() => Promise.reject(new Error("old")))),
    runs.run(async () => "newest"),
  ]);
  for (const end of release) end();
  await expect(results).resolves.toEqual([undefined, undefined, "newest"]);
  await expect(runs.run(() => Promise.reject(new Error("now")))).rejects.toThrow("now");
});
