/*
 * Lays out a paragraph with a shortened link at 60 widths, from 250 to 486 pixels, and measures
 * where the word behind the link begins.
 */
import "../../styles/base.css";
import { afterEach, expect, it } from "vitest";
import { clearPage } from "../kit/testPage.tsx";
import { enhanceContent } from "./enhanceContent.ts";

afterEach(clearPage);

it("no line behind a shortened address begins with a space", () => {
  const address = "https://a.example/a/very/long/address/indeed";
  const box = document.createElement("div");
  box.className = "content";
  box.innerHTML = enhanceContent(`<p>Read <a href="${address}">${address}</a> next</p>`);
  document.body.append(box);
  const text = box.querySelector("p")?.lastChild;
  if (!text) throw new Error("There is no text behind the link");
  const word = document.createRange();
  // The text is " next": characters 1 to 5 leave out the space, so a space that began the line
  // would push the word a few pixels in.
  word.setStart(text, 1);
  word.setEnd(text, 5);
  const places = Array.from({ length: 60 }, (_, step) => {
    box.style.width = `${250 + step * 4}px`;
    return word.getBoundingClientRect().left - box.getBoundingClientRect().left;
  });
  // At the edge of its line, or behind the link
  expect(places.filter((place) => place > 0.5 && place < 10)).toEqual([]);
  // Proves that the word did wrap at one of the widths; without that the check above could pass
  // for nothing.
  expect(places).toContain(0);
});
