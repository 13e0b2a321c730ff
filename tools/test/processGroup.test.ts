import { once } from "node:events";
import { expect, test, vi } from "vitest";
import { endGroup, spawnGroup } from "./processGroup.ts";

/** Ends after its parent only, and in its own time, as a practice network does. */
const SERVER = `
  process.on("SIGTERM", () => {});
  process.once("disconnect", () => setTimeout(() => { console.log("in order"); process.exit(); }, 100));
  process.send("ready");
`;
/** Would go on for a quarter of an hour. */
const WORKER = `setTimeout(() => {}, 900_000); process.send("ready")`;
const PROGRAM = `
  const { spawn } = require("node:child_process");
  const codes = ${JSON.stringify([SERVER, WORKER])};
  const children = codes.map((code) => spawn(process.execPath, ["-e", code], { stdio: ["ignore", "inherit", "inherit", "ipc"] }));
  Promise.all(children.map((child) => new Promise((ready) => child.once("message", ready))))
    .then(() => console.log("started"));
`;

test("a program ends with all that it has started, and what ends in order has the time for it", async () => {
  const program = spawnGroup(process.execPath, ["-e", PROGRAM], { stdio: ["ignore", "pipe", "inherit"] });
  const output: string[] = [];
  program.stdout?.setEncoding("utf8").on("data", (text: string) => output.push(text));
  // All three write there, so it closes when the last one has ended.
  const closed = once(program, "close");
  await vi.waitUntil(() => output.join("").includes("started\n"));

  await endGroup(program);
  await closed;
  expect(output.join("")).toBe("started\nin order\n");
});
