"""Starts the server: /usr/bin/python3 server --help"""
import argparse
import asyncio
import ctypes
import json
import pathlib
import re
import signal
import sqlite3
import sys

from control import Control
from server import Server
from store import InUse

ROOT = pathlib.Path(__file__).resolve().parent.parent


def configured_ports():
    """The ports at which an app that was started without options looks for its servers."""
    servers = json.loads((ROOT / "assets/config.json").read_text())["servers"]
    addresses = " ".join(server[name] for server in servers for name in ("socket", "address", "content"))
    return sorted({int(port) for port in re.findall(r":(\d+)", addresses)})


def read_options():
    parser = argparse.ArgumentParser(prog="server", description="The game, address and content server of Vorelle.")
    parser.add_argument("--port", type=int, action="append",
                        help="port of all services; may be given again; 0: a free one")
    parser.add_argument("--configured", action="store_true", help="listen on all ports that assets/config.json names")
    parser.add_argument("--control-port", type=int, default=0, help="port of the control address; 0: a free one")
    parser.add_argument("--listen", default="127.0.0.1", help="address to listen on; 0.0.0.0 for phones on the network")
    parser.add_argument("--data", help="folder of the database; without it nothing is kept")
    parser.add_argument("--content", action="append", default=[],
                        help="folder in which the packer has published books; of several, the first goes first")
    parser.add_argument("--tls", nargs=2, metavar=("CERTIFICATE", "KEY"), help="speak https and wss, with these files")
    parser.add_argument("--protocol", default="vorelle01", help="the WebSocket sub-protocol")
    parser.add_argument("--with-parent", action="store_true", help="end when the program that started it ends")
    options = parser.parse_args()
    options.port = (options.port or []) + (configured_ports() if options.configured else [])
    return options


async def run(options):
    server = Server(options)
    control = Control(server)
    ended = asyncio.Event()
    if options.with_parent:
        ctypes.CDLL(None).prctl(1, signal.SIGTERM)  # PR_SET_PDEATHSIG
    for sign in signal.SIGINT, signal.SIGTERM:
        asyncio.get_running_loop().add_signal_handler(sign, ended.set)
    await server.start()
    control_port = await control.start(options.control_port)
    host, s = f"127.0.0.1:{server.ports[0]}", "s" if options.tls else ""
    print(json.dumps({
        "ports": server.ports, "socket": f"ws{s}://{host}/ws", "address": host, "content": f"http{s}://{host}/",
        "control": f"http://127.0.0.1:{control_port}/control"}), flush=True)
    await ended.wait()
    server.stop()


options = read_options()
try:
    asyncio.run(run(options))
except InUse as folder:
    sys.exit(f"Vorelle is running already with the data in {folder}. Close it, or give this one its own: --data DIR.")
except sqlite3.Error as error:
    sys.exit(f"The server cannot use its records: {error}. To start afresh, move {options.data} away.")
except BrokenPipeError:  # the app could not be built, and nobody waits for its server
    sys.exit(1)
except OSError as error:
    sys.exit(f"The server cannot start: {error}")
