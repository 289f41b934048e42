# Python has such a module in itself, so this one is never found.
