/*
 * Renders rows that read one map through `useEntry` and logs each drawing, to show which changes
 * reach which row.
 */
import { render } from "preact";
import { act } from "preact/test-utils";
import { expect, it } from "vitest";
import { createEntries } from "./entries.ts";
import { useEntry } from "./useEntry.ts";

it("draws a row again only when its own entry changes, and follows its key", () => {
  const entries = createEntries<string>();
  const drawn: string[] = [];
  const Row = ({ id }: { id: string }) => {
    const entry = useEntry(entries, id);
    drawn.push(`${id}: ${entry}`);
    return null;
  };
  const root = document.createElement("div");
  act(() => render([<Row key="1" id="a" />, <Row key="2" id="b" />], root));
  act(() => {
    entries.a = "one";
  });
  // The same component goes on with another entry, and row b is removed, so the write to `b` below
  // draws nothing.
  act(() => render([<Row key="1" id="c" />], root));
  act(() => {
    entries.c = "three";
    entries.b = "two";
  });
  expect(drawn).toEqual(["a: undefined", "b: undefined", "a: one", "c: undefined", "c: three"]);
});
