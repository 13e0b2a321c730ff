/** Parses HTML from a server apart from the page: no script in it runs and no picture loads. */
export function parseInert(html: string): DocumentFragment {
  const template = document.createElement("template");
  template.innerHTML = html;
  return template.content;
}
