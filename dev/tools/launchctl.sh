#!/bin/bash
# launchctl bootstrap gui/<user> <property list>; print, kickstart -k or bootout gui/<user>/<label>
# It is asked all the time, which would be much work for a new Node.js each.
label=${!#}
label=$(basename "${label##*/}" .plist)
memory="$(dirname "$0")/$label.agent"
[ -s "$memory" ] && { read -r pid && read -r plist; } < "$memory"

# A process that has ended may still stand in the list until somebody asks for its end.
lives() { kill -0 "$pid" 2>&- && ! grep -qs ') Z ' "/proc/$pid/stat"; }

end() {
  kill "$pid" 2>&-
  for _ in {1..100}; do
    lives || return 0
    sleep 0.02
  done
  kill -9 "$pid"
}

begin() {
  local IFS=$'\n'
  set -f
  local texts=($(awk -F '</?string>' '{ for (at = 2; at < NF; at += 2) print $at }' "$plist" |
    sed 's/&lt;/</g; s/&gt;/>/g; s/&amp;/\&/g'))
  set -m # the terminal of whoever asks is not the agent's
  "${texts[1]}" "${texts[2]}" < /dev/null >> "${texts[${#texts[@]} - 1]}" 2>&1 &
  printf '%s\n%s\n' $! "$plist" > "$memory"
}

if [ "$1" = bootstrap ]; then
  [ ! "$pid" ] || { echo "Bootstrap failed: 5: Input/output error" >&2; exit 5; }
  plist=$3
  begin
elif [ ! "$pid" ]; then
  echo "Could not find service \"$label\" in domain for user gui" >&2
  exit 113
elif [ "$1" = print ]; then
  if lives; then state="running\n\tpid = $pid"; else state="not running"; fi
  printf "%s = {\n\tstate = $state\n}\n" "$2"
else
  end
  if [ "$1" = kickstart ]; then begin; else rm "$memory"; fi
fi
