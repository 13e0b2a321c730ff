// Only tests import style sheets; the page lists those of the client.
declare module "*.css";
