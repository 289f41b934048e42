# Nothing that happens concerns this game.
