# Nothing to hear.
