import { render } from "preact";
import { afterEach, expect, it } from "vitest";
import { lazyPart } from "./lazyPart.tsx";
import { MissingCode } from "./MissingCode.tsx";
import { clearPage, draw } from "./testPage.tsx";

afterEach(clearPage);

it("keeps its place until its code has come, at the latest when the network is back", async () => {
  let isOnline = false;
  let tries = 0;
  const Part = lazyPart<{ name: string }>(
    async () => {
      tries++;
      if (!isOnline) throw new TypeError("Failed to fetch");
      return ({ name }) => <b>{name}</b>;
    },
    ({ name }) => <i>{name}</i>,
  );
  draw(<Part name="poll" />);
  await expect.poll(() => tries).toBe(1);
  expect(document.querySelector("i")?.textContent).toBe("poll");
  isOnline = true;
  dispatchEvent(new Event("online"));
  await expect.poll(() => document.querySelector("b")?.textContent).toBe("poll");
  expect(document.querySelector("i")).toBeNull();
});

it("comes after Back when Safari has cut off its code as the page was left", async () => {
  let isCutOff = true;
  const Part = lazyPart(async () => {
    if (!isCutOff) return () => <b>here</b>;
    isCutOff = false;
    setTimeout(() => {
      dispatchEvent(new Event("pagehide"));
      dispatchEvent(new Event("pageshow"));
    });
    throw new TypeError("Importing a module script failed.");
  });
  draw(
    <>
      <Part />
      <MissingCode />
    </>,
  );
  await expect.poll(() => document.querySelector("b")?.textContent).toBe("here");
  expect(document.querySelector("[role=alert]")).toBeNull();
});

it("is drawn also when its code comes right after its outline", async () => {
  const Part = lazyPart(async () => () => <b>here</b>);
  const root = document.createElement("div");
  document.body.append(root);
  render(<Part />, root);
  // Before the browser has had a frame
  await Part.preload();
  await expect.poll(() => root.textContent).toBe("here");
});
