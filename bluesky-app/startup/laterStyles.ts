/** The styles that the home page's first posts do without. */
export function addLaterStyles(): void {
  const template = document.getElementById("later-styles");
  if (template instanceof HTMLTemplateElement) document.head.append(template.content);
}
