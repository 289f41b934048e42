#!/usr/bin/python3 -I
"""A fake of the streaming client, and of the mini voice client if its file name ends in Mini. It shares no code with
the bridge. It logs its start and each call to calls.txt in its own folder. Tests can make it run Python code before it
answers: as the text of RuvoControl, or as the member "do" of a JSON text for ControlMini."""
import json
import mmap
import os
import re
import socket
import struct
import sys
import threading
import time
import xmlrpc.client

HERE = os.path.dirname(os.path.abspath(sys.argv[0]))
ARGUMENTS = sys.argv[1:]
IS_MINI = sys.argv[0].endswith('Mini')


def note(line):
    with open(HERE + '/calls.txt', 'a') as calls:
        calls.write(f'{line}\n')


def cipher(data):
    box, j = list(range(256)), 0
    for i in range(256):
        j = (j + box[i] + KEY[i % 16]) % 256
        box[i], box[j] = box[j], box[i]
    out, i, j = bytearray(), 0, 0
    for byte in data:
        i = (i + 1) % 256
        j = (j + box[i]) % 256
        box[i], box[j] = box[j], box[i]
        out.append(byte ^ box[(box[i] + box[j]) % 256])
    return bytes(out)


def receive(stream):
    header = b''.join(iter(lambda: stream.readline().strip(), b''))
    return header and stream.read(int(re.search(rb'(?i)content-length: (\d+)', header)[1]))


def send(stream, first_line, xml):
    body = cipher(xml.encode())
    stream.write(b'%s\r\nContent-Length: %d\r\n\r\n%s' % (first_line, len(body), body))
    stream.flush()


def call(method, *parameters):
    """Calls a method of the bridge. Returns the result, or the text of the fault."""
    with calling:
        send(bridge, b'POST /RPC2 HTTP/1.1', xmlrpc.client.dumps(parameters, method))
        body = receive(bridge)
    try:
        return xmlrpc.client.loads(body if b'<fault>' in body else cipher(body))[0][0]
    except xmlrpc.client.Fault as fault:
        return fault.faultString


def report(**members):
    call('OnGetJson', json.dumps(members), 0)


def status(number, tick_offset=0):
    """Writes the status to shared memory. tick_offset is added to the time of the write, in milliseconds."""
    name = f'/dev/shm/kivo.{os.geteuid()}.%s' + ARGUMENTS[ARGUMENTS.index('-ruvolibfm') + 1]
    with open(name % 'Global_RUVOIPC_FILEMAP_EVENT_', 'r+b', 0) as lock, open(name % 'RUVOIPC_FILEMAP_', 'r+b') as block:
        lock.read(1)
        tick = (int(time.monotonic() * 1000) + 1 + tick_offset) % 2**32
        mmap.mmap(block.fileno(), 65536)[:28] = struct.pack('<7I', 28, 1, 0, 0, tick, number, os.getpid())
        lock.write(b'.')


def hang_up():
    """Closes the connection properly, so that the bridge does not assume that the client has ended."""
    send(bridge, b'POST /RPC2 HTTP/1.1\r\nConnection: close', xmlrpc.client.dumps((), 'OnWeiboSend'))
    receive(bridge)


def die():
    os._exit(0)


def serve(stream):
    while body := receive(stream):
        parameters, method = xmlrpc.client.loads(cipher(body))
        note(f'{method}{list(parameters)}')
        if method == 'RuvoControl':
            exec(parameters[2], globals())
        elif method == 'ControlMini' and parameters[0].startswith('{'):
            exec(json.loads(parameters[0]).get('do', ''), globals())
        send(stream, b'HTTP/1.1 200 OK', xmlrpc.client.dumps(([3],), methodresponse=True))
        if method == 'CloseRuvo' or parameters == ('close-mini',):
            die()


def end_with_parent(parent):
    while os.getppid() == parent and os.path.exists(HERE):
        time.sleep(0.1)
    die()


threading.Thread(target=end_with_parent, args=[os.getppid()], daemon=True).start()
note(f'{os.path.basename(sys.argv[0])} in {os.path.basename(os.getcwd())}: {"|".join(ARGUMENTS)}')
if not IS_MINI and '-port' not in ARGUMENTS:
    die()
KEY = bytes.fromhex(open(os.environ['XDG_CONFIG_HOME'] + '/Ostrel/Ruvo/BodyKey').read())
listener = socket.create_server(('127.0.0.1', 0))
port = listener.getsockname()[1]
bridge_port = int(ARGUMENTS[-1 if IS_MINI else ARGUMENTS.index('-port') + 1])
bridge, calling = socket.create_connection(('127.0.0.1', bridge_port)).makefile('rwb'), threading.Lock()
if not IS_MINI:
    call('OnStartRuvo', port, -12)
elif os.path.exists('refuse'):
    report(type='start-mini', result=5)
    die()
else:
    report(type='start-mini', result=0, port=port)
while True:
    serve(listener.accept()[0].makefile('rwb'))
