import game3d


def on_error(text):
    if text == "SCRIPT ERROR":
        print "Told of", [line for line in game3d.get_latest_logs() if "line 24" in line]
        game3d.exit()
