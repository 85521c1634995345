"""Message texts in their frames: plain JSON, or JSON packed with gzip and Base64. Peers are answered in their form."""
import base64
import gzip
import json
import zlib

LARGEST_FRAME = 4 * 1024 * 1024
LARGEST_MESSAGE = 256 * 1024


class Unreadable(Exception):
    """The frame holds no message."""


def unpack(frame):
    """Returns the message and whether it came packed."""
    packed = not frame.lstrip().startswith("{")
    text = _gunzip(frame) if packed else frame
    if len(text) > LARGEST_MESSAGE:
        raise Unreadable(f"The message is larger than {LARGEST_MESSAGE} bytes.")
    try:
        message = json.loads(text)
        if "\\ud" in text.lower():  # half a surrogate pair can be neither stored nor sent
            message = json.loads(json.dumps(message, ensure_ascii=False).encode(errors="replace"))
    except (ValueError, RecursionError) as error:
        raise Unreadable(f"The message is not JSON: {error}") from None
    if not isinstance(message, dict):
        raise Unreadable("The message is not a JSON object.")
    return message, packed


def pack(message, packed):
    text = json.dumps(message, ensure_ascii=False, separators=(",", ":"))
    if not packed:
        return text
    return base64.b64encode(gzip.compress(text.encode(), 6, mtime=0)).decode()


def _gunzip(frame):
    try:
        reader = zlib.decompressobj(31)
        text = reader.decompress(base64.b64decode(frame, validate=True), LARGEST_MESSAGE + 1)
        if reader.eof or len(text) > LARGEST_MESSAGE:
            return text.decode()
    except (ValueError, zlib.error) as error:
        raise Unreadable(f"The frame is not packed text: {error}") from None
    raise Unreadable("The packed text ends too early.")
