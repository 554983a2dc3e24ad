#pragma once

namespace Brantex::Python {

// The part of the module that is written in Python. `engine` is what Objects.cpp offers it.
constexpr const char* kPrelude = R"py(
import _posixsubprocess, builtins, codecs, io, os, select, subprocess, sys, threading, traceback, warnings
from collections.abc import MutableMapping
from functools import lru_cache


class Stopped(BaseException):
    """The run was stopped."""


class Object:
    """An object of the run. The names of its members have no case; they are also keys."""
    __slots__ = ("_handle",)

    def __init__(self, handle):
        object.__setattr__(self, "_handle", handle)

    def __getattr__(self, name):
        if name.startswith("__"):
            raise AttributeError(name)
        return engine.get(self._handle, name)

    def __setattr__(self, name, value):
        engine.set(self._handle, name, value)

    def __call__(self, *arguments):
        return engine.invoke(self._handle, 0, arguments)

    def __getitem__(self, name):
        try:
            return getattr(self, name)
        except AttributeError:
            raise KeyError(name) from None

    def __setitem__(self, name, value):
        setattr(self, name, value)

    def __contains__(self, name):
        return hasattr(self, name)

    def __iter__(self):
        return iter(self.keys())

    def __len__(self):
        return len(self.keys())

    def __bool__(self):
        return True

    def __str__(self):
        try:
            return str(self())
        except Exception:
            return repr(self)

    def __dir__(self):
        return engine.names(self._handle)

    def keys(self):
        return engine.names(self._handle)


class List(Object):
    """A collection of the run."""
    __slots__ = ()

    def _place(self, index):
        if not isinstance(index, int):
            return index
        count = len(self)
        if not -count <= index < count:
            raise IndexError("list index out of range")
        return index % count

    def __getitem__(self, index):
        return list(self)[index] if isinstance(index, slice) else self(self._place(index))

    def __setitem__(self, index, value):
        engine.put(self._handle, 0, (self._place(index), value))

    def __contains__(self, item):
        return item in list(self)

    def __iter__(self):
        return iter(engine.items(self._handle))

    def __len__(self):
        return engine.count(self._handle)

    def __bool__(self):
        return len(self) > 0

    def __repr__(self):
        return repr(list(self))

    __str__ = __repr__


class Member:
    """A method of an object of the run, or its values behind an index."""
    __iter__ = None

    def __init__(self, owner, number):
        self.owner, self.number = owner, number

    def __call__(self, *arguments):
        return engine.invoke(self.owner, self.number, arguments)

    def __getitem__(self, index):
        return self(index)

    def __setitem__(self, index, value):
        engine.put(self.owner, self.number, (index, value))


class Names(dict):
    """What a script finds without declaring it: the language's own names, then those of the run."""

    def __init__(self, site):
        super().__init__(vars(builtins), input=answer)
        self.site = site

    def __missing__(self, name):
        try:
            value = self[name] = getattr(self.site, name)
            return value
        except AttributeError:
            raise KeyError(name) from None


class Environment(MutableMapping):
    """The environment variables of the run, which are not those of the process."""

    def __getitem__(self, name):
        return engine.environment()[name]

    def __setitem__(self, name, value):
        engine.set_variable(name, value)

    def __delitem__(self, name):
        self[name]
        engine.set_variable(name, None)

    def __iter__(self):
        return iter(engine.environment())

    def __len__(self):
        return len(engine.environment())

    def copy(self):
        return engine.environment()


class Source(io.FileIO):
    """A pipe that knows whether its reader waits for more."""
    is_awaited = False

    def is_ready(self, timeout=None):
        poll = select.poll()
        poll.register(self.fileno(), select.POLLIN)
        return bool(poll.poll(timeout))

    def readinto(self, buffer):
        self.is_awaited = True
        self.is_ready()
        self.is_awaited = False
        return super().readinto(buffer)

    def is_quiet(self):
        try:
            return self.is_awaited and not self.is_ready(100) and self.is_awaited
        except ValueError:  # closed just now
            return False


class Relay(threading.Thread):
    """Brings what a program writes to the log, line by line."""

    def __init__(self, source):
        super().__init__(daemon=True)
        self.source = Source(source)

    def run(self):
        is_heard = True
        with io.TextIOWrapper(io.BufferedReader(self.source), encoding="utf-8", errors="replace") as lines:
            for line in lines:
                try:
                    if is_heard:
                        engine.write_line(line.rstrip("\n"))
                except BaseException:
                    is_heard = False  # the script has ended; the program may go on

    def finish(self):
        """Waits for the rest, but not for other programs that could still write."""
        while self.is_alive() and not self.source.is_quiet():
            self.join(0.01)


class Popen(subprocess.Popen):
    """A program with the environment of the run. What it writes goes to the log, unless the script wants it elsewhere."""
    _relay = None

    def __init__(self, *arguments, env=None, **options):
        streams = [name for place, name in ((4, "stdout"), (5, "stderr"))
                   if len(arguments) <= place and (options.get(name) is None or isinstance(options[name], Log)) and sys.__stdout__ is LOG]
        env = os.environ.copy() if env is None else env
        if not streams:
            super().__init__(*arguments, env=env, **options)
            return
        source, target = os.pipe()
        try:
            super().__init__(*arguments, env=env, **{**options, **dict.fromkeys(streams, target)})
        except BaseException:
            os.close(source)
            raise
        finally:
            os.close(target)
        self._relay = Relay(source)
        self._relay.start()

    def wait(self, timeout=None):
        code = super().wait(timeout)
        if self._relay:
            self._relay.finish()
        return code


def system(command):
    code = Popen(command, shell=True).wait()
    return code << 8 if code >= 0 else -code


def start(self, start=threading.Thread.start):
    """A thread works for the script that has started it."""
    script, work = engine.script(), self._bootstrap

    def follow():
        engine.follow(script)
        work()

    self._bootstrap = follow
    start(self)


def answer(prompt=""):
    """Stands for input(): nobody is there to answer."""
    print(prompt)
    return ""


class Forks:
    """A copy of this process has no run to speak to: it gets the environment as it is, and what it writes comes to the log through a pipe."""

    def __init__(self):
        self.next, self.relays = threading.local(), {}

    def before(self):
        self.next.has_run = sys.__stdout__ is LOG  # else this is a copy already
        if self.next.has_run:
            self.next.environment, self.next.pipe = os.environ.copy(), os.pipe()

    def in_parent(self):
        if self.next.has_run:
            source, target = self.next.pipe
            os.close(target)
            self.hear(source)

    def hear(self, source):
        relay = Relay(source)
        self.relays.setdefault(threading.get_ident(), []).append(relay)
        relay.start()

    def start(self, start):
        """Has `start` begin a program that writes to the pipe it is given."""
        source, target = os.pipe()
        try:
            process = start(target)
        except BaseException:
            os.close(source)
            raise
        finally:
            os.close(target)
        self.hear(source)
        return process

    def in_child(self):
        if not self.next.has_run:
            return
        source, target = self.next.pipe
        os.close(source)
        for descriptor in (1, 2):
            os.dup2(target, descriptor)
        os.close(target)
        write_to_console()
        os.environ = OWN_ENVIRONMENT
        os.environ.clear()
        os.environ.update(self.next.environment)

    def finish(self):
        for relay in self.relays.pop(threading.get_ident(), ()):
            relay.finish()


def write(descriptor, data, write=os.write):
    """What goes past the streams comes to the log like the output of a program."""
    return LOG.buffer.write(data) if descriptor in (1, 2) and sys.__stdout__ is LOG else write(descriptor, data)


def fork_exec(arguments, programs, close, keep, folder, env, *rest, fork_exec=_posixsubprocess.fork_exec):
    """What multiprocessing starts its processes with: they would write to the console and see the environment of this process."""
    if sys.__stdout__ is not LOG or rest[3] != -1 or rest[5] != -1:
        return fork_exec(arguments, programs, close, keep, folder, env, *rest)
    if env is None:
        env = [os.fsencode(f"{name}={value}") for name, value in os.environ.items()]
    return forks.start(lambda target: fork_exec(arguments, programs, close, keep, folder, env, *rest[:3], target, -1, target, *rest[6:]))


def posix_spawn(path, arguments, env, *, file_actions=(), posix_spawn=os.posix_spawn, **options):
    if sys.__stdout__ is not LOG:
        return posix_spawn(path, arguments, env, file_actions=file_actions, **options)
    return forks.start(lambda target: posix_spawn(
        path, arguments, env, file_actions=[(os.POSIX_SPAWN_DUP2, target, place) for place in (1, 2)] + list(file_actions or ()), **options))


def posix_spawnp(path, arguments, env, *, posix_spawnp=os.posix_spawnp, **options):
    return posix_spawn(path, arguments, env, posix_spawn=posix_spawnp, **options)


class Bytes(io.BufferedIOBase):
    """The stream of bytes below a log."""

    def __init__(self, log):
        self.log, self.decoder = log, codecs.getincrementaldecoder(log.encoding)("replace")

    def writable(self):
        return True

    def write(self, data):
        self.log.write(self.decoder.decode(bytes(data)))
        return len(data)


class Log(io.TextIOBase):
    """A stream whose lines go to the log of the action; those of other threads to the console, unless one script alone is running."""
    encoding = "utf-8"

    def __init__(self, kind, console):
        self.kind, self.console, self.buffer = kind, console, Bytes(self)

    def writable(self):
        return True

    def write(self, text):
        if not engine.write(self.kind, text):
            self.console.write(text)
        return len(text)


def show_warning(message, category, filename, lineno, file=None, line=None):
    engine.write(engine.WARNINGS, f"{category.__name__}: {message} (line {lineno})\n")


@lru_cache(maxsize=64)
def compiled(name, text):
    return compile(text, name, "exec", dont_inherit=True)


def place_of(error, names):
    """The innermost line of the script itself, also when a library that it called has failed."""
    if isinstance(error, SyntaxError) and error.filename in names:
        return error.filename, error.lineno or 0, error.offset or 0
    place = "", 0, 0
    trace = error.__traceback__
    while trace:
        name = trace.tb_frame.f_code.co_filename
        if name in names:
            place = name, trace.tb_lineno, 0
        trace = trace.tb_next
    return place


def hint(error, site):
    """For who calls a variable of the project by its bare name, as scripts of other languages do."""
    name = getattr(error, "name", None)
    is_variable = isinstance(error, NameError) and name and hasattr(site.CVVariables, name)
    return f". The variable of the run is CVVariables.{name}" if is_variable else ""


def run(site, library, units, variables):
    """Runs the texts in one scope. What they leave in the variables, and why they failed."""
    if library and library not in sys.path:
        sys.path.insert(0, library)
    scope = {"__name__": "__main__", "__builtins__": Names(site), **variables}
    try:
        try:
            for name, text in units:
                exec(compiled(name, text), scope)
        except SystemExit as end:
            if end.code not in (None, 0):
                raise
        return [scope.get(name) for name in variables], None
    except BaseException as error:
        text = traceback.format_exception_only(error)[-1].strip() + hint(error, site)
        names = [name for name, _ in units]
        is_syntax = isinstance(error, SyntaxError) and error.filename in names  # and not what a parser of other texts has found
        return None, (text, is_syntax, *place_of(error, names))
    finally:
        scope.clear()
        forks.finish()


def write_to_console(consoles=(sys.__stdout__, sys.__stderr__)):
    sys.stdout, sys.stderr = sys.__stdout__, sys.__stderr__ = consoles


forks = Forks()
os.register_at_fork(before=forks.before, after_in_parent=forks.in_parent, after_in_child=forks.in_child)
sys.stdin = open(os.devnull)
LOG = sys.stdout = sys.__stdout__ = Log(engine.OUTPUT, sys.__stdout__)
sys.stderr = sys.__stderr__ = Log(engine.ERRORS, sys.__stderr__)
warnings.showwarning = show_warning
OWN_ENVIRONMENT, os.environ = os.environ, Environment()
os.system = system
os.write = write
os.posix_spawn, os.posix_spawnp = posix_spawn, posix_spawnp
_posixsubprocess.fork_exec = fork_exec
subprocess.Popen = Popen
threading.Thread.start = start
)py";

}  // namespace Brantex::Python
