def on_exit():
    print "ended as ever"
