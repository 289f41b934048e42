# This game handles no events.
