import { useState } from "react";

/** What is known, but what the person just chose as long as that is being saved. */
export function useChosen<T>(known: T): [shown: T, choose: (value: T, saving: Promise<unknown>) => void] {
  const [chosen, setChosen] = useState<{ value: T }>();
  const choose = (value: T, saving: Promise<unknown>) => {
    const mine = { value };
    const end = () => setChosen((now) => (now === mine ? undefined : now));
    setChosen(mine);
    saving.then(end, end);
  };
  return [chosen ? chosen.value : known, choose];
}
