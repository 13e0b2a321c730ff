import { toRelay } from "../../services/links.ts";
import { SecondaryPageLink } from "../../ui/navigation/SecondaryPageLink.tsx";
import "./RelayUrlLink.css";

/** A relay's address within a text. It leads to the relay. */
export function RelayUrlLink({ url }: { url: string }) {
  return (
    <SecondaryPageLink
      to={toRelay(url)}
      className="relay-url-link"
      dir="ltr"
      onClick={(event) => event.stopPropagation()}
    >
      [ {url} ]
    </SecondaryPageLink>
  );
}
