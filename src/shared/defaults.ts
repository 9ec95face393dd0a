/** Where the cloud service lives until a setup code or an address names another place. */
export const cloudService = "https://halvex.example";
