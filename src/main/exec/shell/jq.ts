/** What a filter of jq may do: pick and shape what it is given. */
const shaping = new Set(
  `add all and any arrays ascii_downcase ascii_upcase booleans ceil contains del elif else empty end endswith error
  explode false first flatten floor from_entries fromjson group_by has if implode in index indices inside join keys
  keys_unsorted last length ltrimstr map map_values max max_by min min_by not null nulls numbers objects or paths round
  rtrimstr scalars select sort sort_by split startswith strings test then to_entries tojson tonumber tostring
  transpose trim true try type unique unique_by values with_entries`.split(/\s+/),
);

const options =
  /^(?:-[aCcejMnRrsS]+|--(?:raw-output|raw-input|compact-output|slurp|sort-keys|null-input|tab|exit-status))$/;

/** Each may double what there is. */
const mostJoined = 12;

/** A call of jq that could read more than the files it names, or never end. */
export function reachesFurther(args: readonly string[]): boolean {
  if (!args.every((arg) => !arg.startsWith("-") || options.test(arg))) return true;
  const [filter = ""] = args.filter((arg) => !arg.startsWith("-"));
  const plain = filter
    .replace(/"[^"]*"/g, '""')
    .replace(/\{(?:\s*\w+\s*,)*\s*(?:\w+(?=\s*[:}]))?/g, "{")
    .replace(/,\s*\w+\s*:/g, ",");
  const names = plain.match(/(?<![\w.@])[a-z_]\w*/gi) ?? [];
  return (
    /[$*]/.test(plain) ||
    (plain.match(/[,+]/g) ?? []).length > mostJoined ||
    names.some((name) => !shaping.has(name))
  );
}
