# A game that wants to hear nothing.
