import { clientApi } from "../../core/api/clients.ts";

/**
 * The client's page of a post as a server knows it, the user's own unless another one is given. The address names the
 * server: it means the same to whomever it is sent.
 */
export function statusRoute(id: string, instance?: string | null): string {
  return `/${instance || clientApi().instance}/s/${id}`;
}
