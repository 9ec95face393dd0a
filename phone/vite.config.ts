/** A cache of its own: the demo may run beside it, and would find its packages changed. */
export default { cacheDir: "../.build/vite-phone" };
