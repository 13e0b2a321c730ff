import { expect, test } from "vitest";
import { effect, Signal, SignalMap } from "../signals.ts";

const CELLS = 10_000;
const EFFECTS = 1000;
const nextFrame = () => new Promise(requestAnimationFrame);

test("one change redraws only what read it, in the next frame, beside 10,000 cells and 1,000 effects", async () => {
  const posts = new SignalMap<number, number>();
  for (let key = 0; key < CELLS; key++) posts.set(key, 0);
  const likes = Array.from({ length: CELLS }, () => new Signal.State(0));
  const cards = Array.from({ length: EFFECTS }, () => document.createElement("p"));
  document.body.append(...cards);
  let drawn: number[] = [];
  const disposers = cards.map((card, position) =>
    effect(() => {
      let sum = 0;
      for (let key = position; key < CELLS; key += EFFECTS) {
        sum += (posts.get(key) ?? 0) + (likes[key]?.get() ?? 0);
      }
      card.textContent = String(sum);
      drawn.push(position);
    }),
  );

  for (let round = 1; round <= 21; round++) {
    const key = round * 37;
    drawn = [];
    if (round % 2) posts.set(key, round);
    else likes[key]?.set(round);
    await nextFrame();
    expect(drawn).toEqual([key % EFFECTS]);
    expect(cards[key % EFFECTS]?.textContent).toBe(String(round));
  }

  drawn = [];
  for (const dispose of disposers) dispose();
  for (const $likes of likes) $likes.set(1);
  await nextFrame();
  expect(drawn).toEqual([]);
  for (const card of cards) card.remove();
});
