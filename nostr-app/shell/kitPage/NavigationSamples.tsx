/*
 * Draws links that lead to this same page under other queries, so that pages can be opened above
 * each other, besides one to another page and a button that calls pop.
 */
import { Button } from "../../ui/controls/Button.tsx";
import { usePageUrl, useSecondaryPage } from "../../ui/navigation/SecondaryPageContext.ts";
import { SecondaryPageLink } from "../../ui/navigation/SecondaryPageLink.tsx";
import { Row, Sample } from "./Sample.tsx";

const PLACES = ["a", "b", "c", "d"];

export function NavigationSamples() {
  const { search } = usePageUrl();
  const { pop } = useSecondaryPage();
  // Thrown while drawing, so that it reaches the nearest error boundary; PageFrame puts one around
  // each page. "/kit?faulty" ends here, whereas "/kit?a" draws the card.
  if (search === "?faulty") throw new Error("This page can't be drawn");
  return (
    <Sample title="Pages">
      <p className="kit-address">This page is /kit{search}</p>
      <Row>
        {PLACES.map((place) => (
          <Button key={place} asChild variant="secondary">
            <SecondaryPageLink to={`/kit?${place}`}>Open {place}</SecondaryPageLink>
          </Button>
        ))}
        <Button asChild variant="secondary">
          <SecondaryPageLink to="/kit?faulty">Faulty page</SecondaryPageLink>
        </Button>
        <Button asChild variant="secondary">
          <SecondaryPageLink to="/kit/notes">Kinds of notes</SecondaryPageLink>
        </Button>
        <Button variant="ghost" onClick={() => pop()}>
          Close page
        </Button>
      </Row>
    </Sample>
  );
}
