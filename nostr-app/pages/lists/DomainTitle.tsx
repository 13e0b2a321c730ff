import { Favicon } from "../../notes/people/Favicon.tsx";
import "./lists.css";

/** Names a page after a domain, and shows its icon. */
export const DomainTitle = ({ domain }: { domain: string }) => (
  <span className="domain-title" dir="ltr">
    <span>{domain}</span>
    <Favicon domain={domain} className="domain-title-icon" />
  </span>
);
