/*
 * Lists remembered items and forgets one by id; filtering makes a new array, so the seed stays
 * whole.
 */
import type { Methods } from "../realm.ts";
import { memories } from "../seeds/memories.ts";

export function memoryMethods(): Methods {
  let items = memories;
  return {
    "halvex.memory.list": () => ({ items }),
    "halvex.memory.forget"({ id }) {
      items = items.filter((item) => item.id !== id);
      return { items };
    },
  };
}
