/*
 * Runs one mixed list of reviews through the picking and the mean, so that each rule has an event
 * that would break the result if the rule were dropped.
 */
import { expect, test } from "vitest";
import { createFakeEvent } from "../../../services/events/createFakeEvent.ts";
import { getMeanRating, pickReviews } from "./pickReviews.ts";

/**
 * Without a rating the tag holds an empty string, which gives no stars.
 */
const review = (pubkey: string, created_at: number, rating?: string) =>
  createFakeEvent({
    pubkey,
    created_at,
    content: `${pubkey} ${created_at}`,
    tags: [["rating", rating ?? ""]],
  });

test("the newest review with stars of each author counts, but not those of muted people and spammers", async () => {
  const events = [
    review("anna", 9),
    review("anna", 1e11, "0.2"),
    review("anna", 5, "0.8"),
    review("anna", 4, "0.2"),
    review("me", 3, "1"),
    review("bert", 8, "1.2"),
    review("muted", 7, "0.2"),
    review("spammer", 6, "0.2"),
    review("dora", 2, "0.8"),
  ];
  const { own, others } = await pickReviews(events, {
    pubkey: "me",
    mutePubkeySet: new Set(["muted"]),
    isSpammer: async (pubkey) => pubkey === "spammer",
  });
  expect(own?.content).toBe("me 3");
  // Of anna's four, 9 has no stars and 1e11 lies too far ahead, so 5 wins over the older 4. Bert's
  // rating of 1.2 is above the scale.
  expect(others.map(({ content }) => content)).toEqual(["anna 5", "dora 2"]);
  // Ratings of 1, 0.8 and 0.8 are 5, 4 and 4 stars: 13 / 3 = 4.33, rounded to 4.3.
  expect(getMeanRating(own ? [own, ...others] : [])).toBe(4.3);
});
