def on_exit():
    print "on_exit"
