import type { mastodon } from "masto";
import { clientApi } from "../../core/api/clients.ts";

type Status = mastodon.v1.Status;

/** What servers know about quotes and the kit's types don't. */
interface QuoteRequests {
  quotes: {
    list: { $raw: (params: object) => PromiseLike<{ headers: Headers; data: Status[] }> };
    /** A post that quotes this one */
    $select(id: string): { revoke(): PromiseLike<Status> };
  };
  interactionPolicy: { update(params: { quoteApprovalPolicy: string }): PromiseLike<Status> };
}

export const quoteRequests = (id: string, instance: string) =>
  clientApi({ instance }).masto.v1.statuses.$select(id) as unknown as QuoteRequests;
