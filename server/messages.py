"""The table of messages that the server answers.

A handler's signature is the form of its request: the names and types of the members of "data", and by their defaults
which may be missing; a member of type dict is "data" as a whole. It returns the "data" of the reply, or raises Refused,
and then everything stays as it was.
"""
import inspect
import json
import pathlib
import sys

BAD_REQUEST = 400
NOT_FOUND = 404
NOT_ALLOWED = 403
TOO_EXPENSIVE = 402
LOGIN_ELSEWHERE = 9001

INT32 = range(-2**31, 2**31)
TABLE = {}


class Refused(Exception):
    def __init__(self, message, code=BAD_REQUEST):
        super().__init__(message)
        self.code = code


class Reply:
    """An answer with data and a code that is not 0."""
    def __init__(self, data, code, text):
        self.data, self.code, self.text = data, code, text


class Message:
    def __init__(self, handler, needs_login, answered):
        self.handler = handler
        self.needs_login = needs_login
        self.answered = answered
        self.members = list(inspect.signature(handler).parameters.values())[1:]

    def __call__(self, reader, data):
        arguments = {}
        for member in self.members:
            value = data if member.annotation is dict else data.get(member.name)
            if value is not None:
                arguments[member.name] = READ[member.annotation](member.name, value)
            elif member.default is member.empty:
                raise Refused(f"\"{member.name}\" is missing.")
        return self.handler(reader, **arguments)


def message(*ids, needs_login=True, answered=True):
    def add(handler):
        for number in ids:
            assert number not in TABLE, number
            TABLE[number] = Message(handler, needs_login, answered)
        return handler
    return add


def read_data(name):
    """The texts and prices in data/NAME.json."""
    path = pathlib.Path(__file__).parent / f"data/{name}.json"
    try:
        return json.loads(path.read_text(encoding="utf-8"))
    except ValueError as error:
        sys.exit(f"{path} cannot be read: {error}")


def as_text(value):
    """JSON that came with a message, in the form in which it is kept."""
    try:
        return json.dumps(value, ensure_ascii=False, allow_nan=False)
    except ValueError:
        raise Refused("Numbers must be finite.") from None


def _text(name, value):
    if isinstance(value, str):
        return value
    if isinstance(value, int) and not isinstance(value, bool):
        return str(value)
    raise Refused(f"\"{name}\" is not a text.")


def _integer(name, value):
    """The app sends several numbers as decimal text."""
    try:
        number = int(value) if isinstance(value, (int, str)) else None
    except ValueError:
        number = None
    if number is None or number not in INT32:
        raise Refused(f"\"{name}\" is not an integer.")
    return number


def _flag(name, value):
    if value in (0, 1):
        return bool(value)
    raise Refused(f"\"{name}\" is neither true nor false.")


def _as_it_is(name, value):
    return value


READ = {str: _text, int: _integer, bool: _flag, object: _as_it_is, dict: _as_it_is}
