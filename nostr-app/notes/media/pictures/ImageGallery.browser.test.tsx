/*
 * Draws the gallery in a real browser and follows a picture from its tile to the large view. The
 * tests tell pictures apart by their addresses alone, so what is on view is read from the src of
 * the current slide. Drawing, loading and closing take time, hence the polling before most checks.
 * The policy for loading media lives in a shared service and outlasts a test, so it is put back
 * after each one.
 */
import { afterEach, expect, test, vi } from "vitest";
import { page, userEvent } from "vitest/browser";
import { render } from "vitest-browser-react";
import { MediaAutoLoadPolicy } from "../../../services/constants/policies.ts";
import { getImetaInfosFromEvent } from "../../../services/events/imeta.ts";
import { imageUrlResolver, localStorageService } from "../../../services/singletons.ts";
import { modalManager } from "../../../ui/overlays/modalManager.ts";
import { wrapper } from "../testWrapper.tsx";
import { ImageGallery } from "./ImageGallery.tsx";

const createPicture = (color: string) =>
  `data:image/svg+xml,${encodeURIComponent(`<svg xmlns="http://www.w3.org/2000/svg" width="40" height="20"><path fill="${color}" d="M0 0h40v20H0z"/></svg>`)}`;
const [RED, BLUE, GREEN] = ["red", "blue", "green"].map(createPicture);

/**
 * An omitted range leaves start and end to the gallery's own defaults, which draw every picture.
 */
const draw = (urls: (string | undefined)[], range: { start?: number; end?: number } = {}) =>
  render(<ImageGallery images={urls.map((url = "") => ({ url, pubkey: "author" }))} {...range} />, {
    wrapper,
  });
/**
 * The exact name leaves out tiles with a description, whose name goes on after "Image".
 */
const tiles = page.getByRole("button", { name: "Image", exact: true });
const getSlide = () => document.querySelector(".yarl__slide_current img")?.getAttribute("src");

afterEach(() => {
  localStorageService.setMediaAutoLoadPolicy(MediaAutoLoadPolicy.ALWAYS);
  vi.restoreAllMocks();
});

test("a picture that only another server has shows in the text and large", async () => {
  const tryNextUrl = vi.spyOn(imageUrlResolver, "tryNextUrl").mockResolvedValue(GREEN);
  await draw(["data:image/png,moved"]);
  await expect.poll(() => document.querySelector(".image-picture")?.getAttribute("src")).toBe(GREEN);
  await vi.waitFor(() => expect(document.querySelector("[data-pending]")).toBeNull());
  await tiles.click();
  await expect.poll(getSlide).toBe(GREEN);
  // The large view starts from the address that worked in the text, so it needn't ask for another
  // one again.
  expect(tryNextUrl).toHaveBeenCalledOnce();
});

test("from the second group one can swipe to the first; Back and Escape close the pictures only", async () => {
  // Tiles show BLUE and GREEN only, but the first tile opens index 1 + 0 = 1 of all three. One
  // step left is then index 0, RED, which has no tile here.
  await draw([RED, BLUE, GREEN], { start: 1, end: 3 });
  expect(tiles.elements()).toHaveLength(2);
  await tiles.nth(0).click();
  await expect.poll(getSlide).toBe(BLUE);
  await userEvent.keyboard("{ArrowLeft}");
  await expect.poll(getSlide).toBe(RED);

  const isOpen = () => document.querySelector(".yarl__portal") !== null;
  expect(modalManager.pop()).toBe(true);
  await expect.poll(isOpen).toBe(false);
  // The open pictures had put in one entry only, and closing took it away, so nothing is left to
  // pop.
  expect(modalManager.pop()).toBe(false);

  await tiles.nth(1).click();
  await expect.poll(getSlide).toBe(GREEN);
  await userEvent.keyboard("{Escape}");
  await expect.poll(isOpen).toBe(false);
  expect(modalManager.modals).toHaveLength(0);
});

test("nothing is asked for before a press when the user wants no media", async () => {
  localStorageService.setMediaAutoLoadPolicy(MediaAutoLoadPolicy.NEVER);
  // The two addresses differ only in their query, so each placeholder has its own loaded state and
  // pressing one leaves the other.
  const url = "https://nowhere.localhost:65000/waits.png";
  const listRequests = () =>
    performance.getEntriesByName(url).length + document.querySelectorAll("img").length;
  await draw([url, `${url}?2`]);
  await expect.element(page.getByText("[Click to load image]").first()).toBeVisible();
  expect(listRequests()).toBe(0);
  await page.getByText("[Click to load image]").first().click();
  await expect.poll(() => tiles.elements().length).toBe(1);
  expect(page.getByText("[Click to load image]").elements()).toHaveLength(1);
});

test("a picture is announced, small and large, in the words that its author has given it", async () => {
  // The description ends up in the tile's label, "Image: A red gate, half open", and as the alt
  // text of the slide.
  const tag = ["imeta", `url ${RED}`, "alt A red gate, half open"];
  await render(<ImageGallery images={getImetaInfosFromEvent({ tags: [tag], pubkey: "author" })} />, {
    wrapper,
  });
  await page.getByRole("button", { name: "A red gate, half open" }).click();
  await expect.element(page.getByRole("img", { name: "A red gate, half open" })).toBeVisible();
});
