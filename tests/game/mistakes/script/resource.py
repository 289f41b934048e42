# Python has a built-in module with this name, so this file is never imported.
