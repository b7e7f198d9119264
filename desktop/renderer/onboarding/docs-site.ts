/** A page of the documentation site; null while no site is named at build time. */
export function docsPage(path: string): string | null {
  const site: string | undefined = import.meta.env.VITE_ZOVA_DOCS_SITE;
  return site ? new URL(path, site).href : null;
}
