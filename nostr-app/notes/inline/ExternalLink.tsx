import { toHttpUrl } from "../../services/util/urlTests.ts";
import { joinClasses } from "../../ui/joinClasses.ts";
import "./inlineLink.css";

/** Characters. A longer address ends in dots: to break one without end into lines stops the page. */
const MAX_SHOWN_LENGTH = 2000;

interface ExternalLinkProps {
  url: string;
  className?: string;
  /** Nothing around the link hears of its press. */
  justOpenLink?: boolean;
}

/** A web address that opens outside the client. Anything that is no web address stays text. */
export function ExternalLink({ url, className, justOpenLink = false }: ExternalLinkProps) {
  const href = toHttpUrl(url);
  const shownUrl = url.length > MAX_SHOWN_LENGTH ? `${url.slice(0, MAX_SHOWN_LENGTH)}...` : url;
  if (!href) return <span className={className}>{shownUrl}</span>;
  return (
    <a
      href={href}
      target="_blank"
      rel="noreferrer noopener"
      dir="ltr"
      className={joinClasses("inline-link", className)}
      onClick={justOpenLink ? (event) => event.stopPropagation() : undefined}
    >
      {shownUrl}
    </a>
  );
}
