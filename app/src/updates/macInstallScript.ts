// The shell script that replaces the application's bundle by a new one. It runs on after the application, whose end it
// waits for, and leaves a working application even if a step fails.

/** The script's arguments are the process to wait for, the new bundle and the bundle to replace. */
export function macInstallScript(ditto: string): string {
  return `#!/bin/sh
PID=$1
NEW=$2
TARGET=$3
FOLDER=$(dirname "$TARGET")
NAME=$(basename "$TARGET" .app)
STAGE="$FOLDER/.$NAME-update-$$.app"
BACKUP="$FOLDER/.$NAME-old-$$.app"

# The same library, keys and feed for the next run.
relaunch() {
  set -- -n -a "$TARGET"
  [ -n "$QUILLMERE_DATA_DIR" ] && set -- "$@" --env "QUILLMERE_DATA_DIR=$QUILLMERE_DATA_DIR"
  [ -n "$QUILLMERE_KEYRING_SERVICE" ] && set -- "$@" --env "QUILLMERE_KEYRING_SERVICE=$QUILLMERE_KEYRING_SERVICE"
  [ -n "$VELTO_UPDATE_URL" ] && set -- "$@" --env "VELTO_UPDATE_URL=$VELTO_UPDATE_URL"
  echo "open $*"
  open "$@"
}

echo "update: $NEW -> $TARGET (wait pid $PID)"
rm -rf "$STAGE"
if ! '${ditto}' "$NEW" "$STAGE"; then
  echo "copy failed"
  rm -rf "$STAGE"
  exit 1
fi

CHECKS=0
while kill -0 "$PID" 2>/dev/null; do
  CHECKS=$((CHECKS + 1))
  if [ "$CHECKS" -gt 600 ]; then
    echo "timeout waiting for pid $PID"
    rm -rf "$STAGE"
    exit 1
  fi
  sleep 0.2
done

if ! mv "$TARGET" "$BACKUP"; then
  echo "move old app failed"
  rm -rf "$STAGE"
  relaunch
  exit 1
fi
if ! mv "$STAGE" "$TARGET"; then
  echo "move new app failed, rolling back"
  mv "$BACKUP" "$TARGET"
  rm -rf "$STAGE"
  relaunch
  exit 1
fi
xattr -dr com.apple.quarantine "$TARGET" 2>/dev/null
rm -rf "$BACKUP" "$(dirname "$NEW")"
echo "installed"
relaunch
`
}
