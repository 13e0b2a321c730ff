import { options, render } from "preact";
import { useEffect } from "preact/hooks";
import { expect, it, onTestFinished } from "vitest";
import { keepEffectsRunning } from "./keepEffectsRunning.ts";

it("an effect that fails outside of every boundary costs nobody theirs, and is heard of", async () => {
  keepEffectsRunning();
  const end = new AbortController();
  onTestFinished(() => {
    end.abort();
    options.requestAnimationFrame = undefined;
  });
  const failures: string[] = [];
  const hear = (event: ErrorEvent) => {
    event.preventDefault();
    failures.push(event.message);
  };
  addEventListener("error", hear, { signal: end.signal });
  const ran: string[] = [];
  function Part({ name }: { name: string }) {
    useEffect(() => {
      if (name === "bad") throw new Error("No such thing");
      ran.push(name);
    }, []);
    return null;
  }
  const root = document.createElement("div");
  const show = (...names: string[]) =>
    render(
      names.map((name) => <Part key={name} name={name} />),
      root,
    );
  show("one", "bad", "two");
  await expect.poll(() => failures).toEqual([expect.stringContaining("No such thing")]);
  show("one", "bad", "two", "late");
  await expect.poll(() => ran).toEqual(["one", "two", "late"]);
});
