/** Pages show a site's icon from "halvex-favicon://<host>/". */
export const faviconScheme = "halvex-favicon";
