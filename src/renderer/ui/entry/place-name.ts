import type { Place } from "../../../shared/records.ts";

/** Where the Bots run. */
export const where = (place?: Place): string => (place === "local" ? "这台 Mac" : "云电脑");
