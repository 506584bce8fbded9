#!/bin/sh
# Runs the browser without a display, while the application believes that it has a window and goes its usual way.
exec "$LOOMWORK_UNSEEN_BROWSER" --headless=new --mute-audio $LOOMWORK_UNSEEN_SWITCHES "$@"
