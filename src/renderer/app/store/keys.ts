export * from "../model/keys.ts";
