import init


def on_exit():
    print "ended as ever"
    init.run_later("sleep 1.5; kill -s TERM $0")
    while True:
        pass
