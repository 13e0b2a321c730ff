/*
 * Checks in a browser that the description an author gives a picture ends up in the accessible
 * name of its button, both when the Markdown is drawn directly and when the same event is drawn as
 * an article.
 */
import { expect, test } from "vitest";
import { page } from "vitest/browser";
import { render } from "vitest-browser-react";
import { ScreenSizeProvider } from "../../providers/ScreenSizeProvider.tsx";
import { createTestProviders } from "../../providers/testProviders.tsx";
import { UserPreferencesProvider } from "../../providers/UserPreferencesProvider.tsx";
import { createFakeEvent } from "../../services/events/createFakeEvent.ts";
import { LongFormArticle } from "../kinds/LongFormArticle.tsx";
import { MarkdownContent } from "./MarkdownContent.tsx";

/**
 * The target is an empty data URL, so the picture needs no network.
 */
const content = "![Two boats at dusk](data:,)";
const event = createFakeEvent({ content });

test.each([
  ["a note", <MarkdownContent key="note" content={content} event={event} />],
  ["an article", <LongFormArticle key="article" event={event} />],
])("a picture in %s is called what its author has described", async (_, text) => {
  const { wrapper } = createTestProviders();
  await render(
    <ScreenSizeProvider>
      <UserPreferencesProvider>{text}</UserPreferencesProvider>
    </ScreenSizeProvider>,
    { wrapper },
  );
  await expect.element(page.getByRole("button", { name: "Image: Two boats at dusk" })).toBeInTheDocument();
});
