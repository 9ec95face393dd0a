/** The application's version, also for pages, which can't read its package description. */
export { version } from "../../package.json";
