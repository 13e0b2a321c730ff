/** The client's page of a post, as its own server or another one knows it. */
export function statusRoute(id: string, instance?: string | null): string {
  return `/${instance ? `${instance}/` : ""}s/${id}`;
}
