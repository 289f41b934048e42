def on_window_resize(width, height):
    print "resized", width, height
