/**
 * Takes a value that the host tells whenever it changes, beginning with what it is now; that first answer gives way to
 * whatever was told before it came. Answers the function that stops listening.
 */
export function hear<T>(
  ask: () => Promise<T>,
  listen: (listener: (value: T) => void) => () => void,
  take: (value: T) => void,
): () => void {
  let told = false;
  const end = listen((value) => {
    told = true;
    take(value);
  });
  ask().then(
    (first) => told || take(first),
    () => {},
  );
  return () => {
    told = true;
    end();
  };
}
