def on_exit():
    print "good-bye from the archive"
