import { expect, it } from "vitest";
import { LatestRun } from "./latestRun.ts";

it("gives only the newest result, whichever answer comes last", async () => {
  const latest = new LatestRun();
  const answers: { resolve: (answer: string) => void; reject: (error: Error) => void }[] = [];
  const runs = [0, 1, 2].map(() =>
    latest.run(() => new Promise<string>((resolve, reject) => answers.push({ resolve, reject }))),
  );
  answers[2]?.resolve("newest");
  answers[1]?.reject(new Error("of no interest any more"));
  answers[0]?.resolve("first");
  expect(await Promise.all(runs)).toEqual([undefined, undefined, "newest"]);
  await expect(latest.run(() => Promise.reject(new Error("of interest")))).rejects.toThrow("of interest");
});

it("gives nothing after its owner has closed", async () => {
  const latest = new LatestRun();
  const underWay = latest.run(async () => "late");
  latest.close();
  expect([await underWay, await latest.run(async () => "new")]).toEqual([undefined, undefined]);
});
