import { toHttpUrl } from "../../services/util/urlTests.ts";
import { joinClasses } from "../../ui/joinClasses.ts";
import "./inlineLink.css";

interface ExternalLinkProps {
  url: string;
  className?: string;
  /** Nothing around the link hears of its press. */
  justOpenLink?: boolean;
}

/** A web address that opens outside the client. Anything that is no web address stays text. */
export function ExternalLink({ url, className, justOpenLink = false }: ExternalLinkProps) {
  const href = toHttpUrl(url);
  if (!href) return <span className={className}>{url}</span>;
  return (
    <a
      href={href}
      target="_blank"
      rel="noreferrer noopener"
      dir="ltr"
      className={joinClasses("inline-link", className)}
      onClick={justOpenLink ? (event) => event.stopPropagation() : undefined}
    >
      {url}
    </a>
  );
}
