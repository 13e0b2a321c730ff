/*
 * Draws the real Image component in a browser and checks its size, its clicks and its way through
 * failing addresses. The data addresses need no server, and the resolver's tryNextUrl is replaced
 * by queued answers, so each test decides what a search finds and when. The tests with "online"
 * events start the hook's recovery by hand.
 */
import type { ReactNode } from "react";
import { expect, test, vi } from "vitest";
import { page, userEvent } from "vitest/browser";
import { render } from "vitest-browser-react";
import { ScreenSizeProvider } from "../../providers/ScreenSizeProvider.tsx";
import { UserPreferencesProvider } from "../../providers/UserPreferencesProvider.tsx";
import { imageUrlResolver } from "../../services/singletons.ts";
import { Image } from "./Image.tsx";

const createPicture = (color: string) =>
  `data:image/svg+xml,${encodeURIComponent(`<svg xmlns="http://www.w3.org/2000/svg" width="4" height="2"><path fill="${color}" d="M0 0h4v2H0z"/></svg>`)}`;
const RED = createPicture("red");
/**
 * Not a decodable picture, so the img element fires its error event without any network.
 */
const BROKEN = "data:image/png,broken";

const wrapper = ({ children }: { children: ReactNode }) => (
  <ScreenSizeProvider>
    <UserPreferencesProvider>{children}</UserPreferencesProvider>
  </ScreenSizeProvider>
);

test("the box has the picture's size before it comes and when it never does, and one press is one event", async () => {
  const onClick = vi.fn();
  await render(
    <div style={{ width: 300 }}>
      <Image
        image={{
          url: "https://nowhere.localhost:65000/waits.png",
          pubkey: "author",
          dim: { width: 200, height: 80 },
        }}
        alt="Roofs"
        onClick={onClick}
        classNames={{ wrapper: "box" }}
      />
    </div>,
    { wrapper },
  );
  const box = document.querySelector(".box");
  // At the full 300 pixels of width the box would be 120 high; 80 shows that a small picture keeps
  // its own size.
  expect(box?.getBoundingClientRect().height).toBe(80);
  if (box) await userEvent.click(box);
  // The click lands inside the box and bubbles up. If the handler were on the picture as well, it
  // would count two.
  expect(onClick).toHaveBeenCalledOnce();
});

test("a picture that fails loads from elsewhere; when nothing is left, and the device comes online, it starts anew", async () => {
  // The first search finds nothing, which puts the hook into its error state and brings up the
  // placeholder.
  const next = vi.spyOn(imageUrlResolver, "tryNextUrl").mockResolvedValueOnce(undefined);
  const onImageLoad = vi.fn();
  await render(
    <Image
      image={{ url: BROKEN, pubkey: "author" }}
      alt="Roofs"
      errorPlaceholder={<p>gone</p>}
      onImageLoad={onImageLoad}
    />,
    { wrapper },
  );
  await expect.element(page.getByText("gone")).toBeVisible();
  // After the event the broken address is tried again, and its second failure takes this answer.
  next.mockResolvedValueOnce(RED);
  window.dispatchEvent(new Event("online"));
  await vi.waitFor(() => expect(onImageLoad).toHaveBeenCalledWith(RED));
  expect(page.getByText("gone").elements()).toHaveLength(0);
});

test("a picture that failed without a network comes also when the network is back before the search for it ends", async () => {
  // Holding the search open lets the "online" event arrive while the hook has no error yet and so
  // isn't listening for it.
  const search = Promise.withResolvers<undefined>();
  // Calls counted earlier would end the wait below before this picture has failed.
  const next = vi.spyOn(imageUrlResolver, "tryNextUrl").mockClear().mockReturnValueOnce(search.promise);
  const onImageLoad = vi.fn();
  await render(<Image image={{ url: `${BROKEN}3`, pubkey: "author" }} onImageLoad={onImageLoad} />, {
    wrapper,
  });
  await vi.waitFor(() => expect(next).toHaveBeenCalled());
  window.dispatchEvent(new Event("online"));
  next.mockResolvedValueOnce(RED);
  // Only now does the error state begin. The hook has to notice that the network came back after
  // the first failure, and start again by itself.
  search.resolve(undefined);
  await vi.waitFor(() => expect(onImageLoad).toHaveBeenCalledWith(RED));
});

test("what was found for one user never shows at another's name", async () => {
  const answer = Promise.withResolvers<string>();
  const next = vi.spyOn(imageUrlResolver, "tryNextUrl").mockReturnValueOnce(answer.promise);
  const draw = (url: string) => <Image image={{ url, pubkey: "author" }} alt="Avatar" />;
  const { rerender } = await render(draw(`${BROKEN}2`), { wrapper });
  await vi.waitFor(() => expect(next).toHaveBeenCalled());
  const other = createPicture("blue");
  await rerender(draw(other));
  // The search belonged to the address drawn before, so its late answer must be dropped.
  answer.resolve(RED);
  await vi.waitFor(() => expect(page.getByAltText("Avatar").element()).toHaveAttribute("src", other));
  // One frame more gives a wrong late answer the time to be drawn.
  await new Promise(requestAnimationFrame);
  expect(page.getByAltText("Avatar").element()).toHaveAttribute("src", other);
});

test("bytes that make no picture leave the plain placeholder", async () => {
  await render(
    <Image image={{ url: "https://nowhere.localhost:65000/x.png", thumbHash: new Uint8Array([1]) }} />,
    { wrapper },
  );
  // If the decoder's exception escaped while drawing, React would remove the whole tree and no box
  // would be left.
  expect(document.querySelectorAll(".image")).toHaveLength(1);
});
