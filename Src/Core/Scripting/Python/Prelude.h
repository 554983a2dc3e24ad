#pragma once

namespace Brantex::Python {

// The part of the module that is written in Python. `engine` is what Objects.cpp offers it.
constexpr const char* kPrelude = R"py(
import _posixsubprocess, atexit, builtins, codecs, gc, importlib, io, logging, os, select, signal, subprocess, sys, threading, time, traceback, types, warnings
from collections.abc import MutableMapping, MutableSequence
from functools import lru_cache, partial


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

    def __init__(self, owner, number, name):
        self.owner, self.number, self.name = owner, number, name

    def __str__(self, *_):
        raise TypeError(f'{self.name} is called, as {self.name}(…). A value of that name is ["{self.name}"]')

    __eq__ = __fspath__ = __str__
    __hash__ = object.__hash__

    def __call__(self, *arguments):
        return engine.invoke(self.owner, self.number, arguments)

    def __getitem__(self, index):
        return self(index)

    def __setitem__(self, index, value):
        engine.put(self.owner, self.number, (index, value))


class Names(dict):
    """What a script finds without declaring it: the language's own names, those of the run, and for a condition what all scripts share."""

    def __init__(self, site, variables):
        super().__init__(vars(builtins))
        self.site, self.variables, self.shared = site, variables, None

    def __missing__(self, name):
        try:
            value = self[name] = getattr(self.site, name)
            return value
        except AttributeError:
            pass
        if self.shared is None:
            self.shared = {"__name__": "__main__", "__builtins__": self, **self.variables}
            texts = getattr(self.site, "CorvaneShared", ())
            for unit, text in zip(texts[::2], texts[1::2]):
                exec(compiled(unit, text), self.shared)
        return self.shared[name]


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


class Project:
    """What the scripts of one project share, and no other project sees: the folders of its modules, and those that come from folders which it has
    added."""

    def __init__(self):
        self.path, self.modules, self.folder = list(OWN_PATH), {}, None

    def find_folder(self, site):
        """Modules beside the project come last: none takes the place of Python's own."""
        if self.folder is None:
            self.folder = str(getattr(site.CVVariables, "PROJECTDIR", ""))
            self.path += [self.folder] * bool(self.folder)

    def __del__(self):
        gc.unfreeze()  # see run


class Path(MutableSequence):
    """sys.path, of which every project has its own."""

    @property
    def folders(self):
        return present_project().path

    def __getitem__(self, index):
        return self.folders[index]

    def __setitem__(self, index, value):
        self.folders[index] = value

    def __delitem__(self, index):
        del self.folders[index]

    def __len__(self):
        return len(self.folders)

    def insert(self, index, value):
        self.folders.insert(index, value)

    def __add__(self, other):
        return self.folders + other

    def __radd__(self, other):
        return other + self.folders

    def __eq__(self, other):
        return self.folders == other

    def __repr__(self):
        return repr(self.folders)

    def __getattr__(self, name):
        return getattr(self.folders, name)


class Modules:
    """sys.modules holds what one project has added: the one that imports something. Others wait for the end of that import."""

    def __init__(self):
        self.change, self.project, self.users = threading.Condition(), None, 0

    def __enter__(self):
        project = present_project()
        keep_path()
        with self.change:
            while self.users and self.project is not project:
                self.change.wait(0.1)
            if self.project is not project:
                self.exchange(project)
            self.users += 1

    def __exit__(self, *_):
        with self.change:
            self.users = max(self.users - 1, 0)
            self.change.notify_all()

    def forget_others(self):
        """In a copy of the process."""
        self.change, self.users = threading.Condition(), 0

    def exchange(self, project):
        if self.project:
            places = {name: place_of_module(module) for name, module in list(sys.modules.items())}
            compiled = {name.partition(".")[0] for name, place in places.items() if place.endswith(".so")}  # can't be loaded twice
            added = [name for name, place in places.items()
                     if place and not place.startswith(OWN_FOLDERS) and name.partition(".")[0] not in compiled]
            self.project.modules = {name: sys.modules.pop(name) for name in added}
        sys.modules.update(project.modules)
        self.project = project


def place_of_module(module):
    names = getattr(module, "__dict__", {})
    return str(names.get("__file__") or next(iter(names.get("__path__") or ()), ""))


def keep_path():
    """A script may have made a new list of it."""
    if sys.path is not PATH:
        present_project().path, sys.path = list(sys.path), PATH


def present_project():
    return getattr(current, "project", None) or modules.project


def import_name(*arguments, import_name=builtins.__import__, **options):
    with modules:
        return import_name(*arguments, **options)


def import_module(name, package=None, import_module=importlib.import_module):
    with modules:
        return import_module(name, package)


def start(self, start=threading.Thread.start):
    """A thread works for the script that has started it."""
    script, work, values = engine.script(), self._bootstrap, dict(vars(current))

    def follow():
        engine.follow(script)
        vars(current).update(values)
        try:
            work()
        finally:
            engine.follow(None)

    self._bootstrap, self._corvane_script = follow, values.get("script")
    with_threads.add(id(self._corvane_script))
    start(self)


def is_serving(frame):
    while frame and frame.f_code.co_name not in ("serve_forever", "run_forever"):
        frame = frame.f_back
    return frame is not None


def is_idle(thread, frame):
    """Whether it belongs to a pool that waits for work."""
    if hasattr(thread, "pending_work_items"):
        return not thread.pending_work_items
    if frame.f_code.co_name != "_worker" or frame.f_globals.get("__name__") != "concurrent.futures.thread":
        return False
    return "work_item" not in frame.f_locals and frame.f_locals["work_queue"].empty()


def finish_threads(script):
    """Waits for what the threads of the script still do, as Python does at its end. True when one of them goes on serving others."""
    begin, is_told, rounds = time.monotonic(), False, 0
    while True:
        frames = sys._current_frames()
        threads = [(thread, frames[thread.ident]) for thread in threading.enumerate()
                   if getattr(thread, "_corvane_script", None) is script and thread.ident in frames]
        serving = [thread for thread, frame in threads if is_serving(frame)]
        busy = [thread for thread, frame in threads if not (thread.daemon or thread in serving or is_idle(thread, frame))]
        rounds = 0 if busy else rounds + 1
        if not threads or rounds == 2:  # one may just be taking its next task
            return bool(serving)
        if busy and not is_told and time.monotonic() - begin > 10:
            is_told = True
            engine.write(engine.OUTPUT, "The script waits for its threads: " + ", ".join(thread.name for thread in busy) + "\n")
        busy[0].join(0.05) if busy else time.sleep(0.01)


class Main(types.ModuleType):
    """The script that asks: pickle and unittest look there for its classes."""
    __dict__ = property(lambda self: getattr(current, "script", {}))

    def __getattr__(self, name):
        try:
            return self.__dict__[name]
        except KeyError:
            raise AttributeError(f"module '__main__' has no attribute '{name}'") from None

    def __dir__(self):
        return list(self.__dict__)


def register(function, *arguments, register=atexit.register, **options):
    """A script ends before its process. What libraries leave to the end of that stays there."""
    if sys._getframe(1).f_globals is not getattr(current, "script", None):
        return register(function, *arguments, **options)
    current.endings.append(partial(function, *arguments, **options))
    return function


def unregister(function, unregister=atexit.unregister):
    current.endings[:] = [ending for ending in current.endings if ending.func != function]
    unregister(function)


def set_up_logging(set_up=logging.basicConfig, **options):
    """What a script has set up serves the next ones, until one of them sets up its own."""
    caller = sys._getframe(1)
    if caller.f_globals is vars(logging):  # which does it by itself for the first line
        caller = caller.f_back
    is_own = caller.f_globals is getattr(current, "script", None) and logging.root.handlers == log_handlers
    if is_own and log_handlers and not hasattr(current, "has_logging") and len(running) == 1:
        options = {"force": True, "level": "WARNING", **options}
    set_up(**options)
    if is_own:
        log_handlers[:], current.has_logging = logging.root.handlers, True


class Left(SystemExit):
    """The script has ended at once, whatever its threads still do."""


def leave(status, leave=os._exit):
    if sys.__stdout__ is not LOG:
        leave(status)
    raise Left(status)


def execve(program, arguments, env=None, execve=os.execve):
    """The program takes the place of the script, not of the run."""
    if sys.__stdout__ is not LOG:
        execve(program, arguments, os.environ if env is None else env)
    leave(Popen(arguments, executable=program, env=env).wait())


def umask(mask, umask=os.umask):
    """What follows in the run makes files as before."""
    before = umask(mask)
    vars(current).setdefault("umask", partial(umask, before))
    return before


def run_endings():
    while current.endings:
        try:
            current.endings.pop()()
        except Exception:
            traceback.print_exc()


def handle(number, handler, handle=signal.signal):
    """Signals come to the process: a stop of the run ends a script by an exception, as such handlers mostly do."""
    if threading.current_thread() is threading.main_thread():  # of a copy of this process
        return handle(number, handler)
    if number == signal.SIGALRM:
        signal.alarm(1)
    return signal.getsignal(number)


def of_process(start):
    """An alarm ends the whole run: no thread but Python's first one hears it."""
    def call(*arguments):
        if threading.current_thread() is threading.main_thread() or not any(arguments):
            return start(*arguments)
        raise ValueError("scripts of a run have no alarms: give a time limit to what may take too long, as in subprocess.run(..., timeout=60)")
    return call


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
        modules.forget_others()
        main = threading.main_thread()
        if getattr(main, "_tstate_lock", self) is None:  # of a thread that Python hasn't started: the end of the copy would fail
            main._set_tstate_lock()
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

    name = "<stdout>"

    def __init__(self, kind, console):
        self.kind, self.console, self.buffer = kind, console, Bytes(self)

    def writable(self):
        return True

    def write(self, text):
        if not engine.write(self.kind, text):
            self.console.write(text)
        return len(text)

    def reconfigure(self, **_):
        pass

    def detach(self):
        return self.buffer


def restore_streams():
    """A script may have put its own in their place."""
    for name, own in ("stdin", INPUT), ("stdout", LOG), ("stderr", ERRORS):
        stream = getattr(sys, name)
        if stream is not own:
            setattr(sys, name, own)
            try:
                stream.flush()
            except Exception:
                pass


def show_failure(failure, show=threading.excepthook):
    """Of a thread."""
    if failure.exc_type is not Stopped:
        show(failure)


def show_warning(message, category, filename, lineno, file=None, line=None):
    engine.write(engine.WARNINGS, f"{category.__name__}: {message} (line {lineno})\n")


@lru_cache(maxsize=64)
def compiled(name, text):
    return compile(text, name, "exec", dont_inherit=True)


@lru_cache(maxsize=64)
def check_condition(name, text):
    """Its first statement gives the answer; of others only one that sets the result itself counts."""
    ONLY_TREE = 0x400
    others = compile(text, name, "exec", ONLY_TREE, dont_inherit=True).body[1:]
    if others and text.count("Result") == 1:
        message = "a condition is one expression, and this line would not count. Behind other lines the last one is such as: Result = n > 9"
        raise SyntaxError(message, (name, others[0].lineno, others[0].col_offset + 1, None))


def find_syntax_error(text, is_condition):
    try:
        with warnings.catch_warnings():
            warnings.simplefilter("ignore")
            compiled("script", text)
            if is_condition:
                check_condition("script", text)
        return "", 0, 0
    except (SyntaxError, ValueError) as error:
        return f"{type(error).__name__}: {getattr(error, 'msg', error)}", getattr(error, "lineno", 0) or 0, getattr(error, "offset", 0) or 0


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
    """For who calls a variable of the project by its bare name, as scripts of other languages do, or reads a text of Windows."""
    if isinstance(error, UnicodeDecodeError) and error.encoding == "utf-8":
        return '. Older texts from Windows need open(…, encoding="cp1252")'
    name = getattr(error, "name", None)
    is_variable = isinstance(error, NameError) and name and hasattr(site.CVVariables, name)
    return f". The variable of the run is CVVariables.{name}" if is_variable else ""


def leave_copy(error):
    """Ends a copy of this process that has come to the end of the script: nobody waits for it here."""
    code = getattr(error, "code", 1) if error else 0
    if error and not isinstance(error, SystemExit):
        traceback.print_exception(error)
    elif not isinstance(code, (int, type(None))):
        print(code, file=sys.stderr)
        code = 1
    for stream in (sys.stdout, sys.stderr):
        try:
            stream.flush()
        except OSError:
            pass
    os._exit((code or 0) & 255)


def execute(units, scope):
    """How the texts have ended: None or an exception."""
    process, failure = os.getpid(), None
    try:
        for name, text in units:
            exec(compiled(name, text), scope)
    except Stopped:
        raise
    except BaseException as error:
        failure = error
    if os.getpid() != process:
        leave_copy(failure)
    return failure


def run(project, site, library, units, variables, is_condition):
    """Runs the texts in one scope. What they leave in the variables, and why they failed."""
    around = Names(site, variables)
    scope = {"__name__": "__main__", "__doc__": None, "__builtins__": around, **variables}
    running.add(id(scope))
    current.project, current.script, current.endings = project or modules.project, scope, []
    threading.current_thread()._daemonic = False  # the threads that it starts inherit this
    is_serving = False
    try:
        with modules:
            current.project.find_folder(site)
            if library and library not in sys.path:
                sys.path.insert(0, library)
        if is_condition:
            check_condition(*units[-1])
        failure = execute(units, scope)
        if not isinstance(failure, Left):
            is_serving = id(scope) in with_threads and finish_threads(scope)
            run_endings()
        if failure and not (isinstance(failure, SystemExit) and failure.code in (None, 0)):
            raise failure
        return [scope.get(name) for name in variables], None
    except BaseException as error:
        text = traceback.format_exception_only(error)[-1].strip() + hint(error, site)
        names = [name for name, _ in units]
        is_syntax = isinstance(error, SyntaxError) and error.filename in names  # and not what a parser of other texts has found
        return None, (text, is_syntax, *place_of(error, names))
    finally:
        getattr(current, "umask", bool)()
        restore_streams()
        keep_path()
        failure = None
        if not is_condition:  # which must be quick
            gc.collect()  # orders them: a text that an object in a circle has still to write comes before its file is closed
        if not is_serving:
            scope.clear()
            (around.shared or {}).clear()
        with_threads.discard(id(scope))
        running.discard(id(scope))
        if not is_condition:
            gc.collect()  # as at a program's end: also a pool of threads ends when nobody has it any more
            if not running:
                gc.freeze()  # what is left lasts, and the next script need not look through it
        vars(current).clear()
        forks.finish()


def write_to_console(consoles=(sys.__stdout__, sys.__stderr__)):
    sys.stdout, sys.stderr = sys.__stdout__, sys.__stderr__ = consoles


current = threading.local()  # the project and the script that the thread works for
running, with_threads = set(), set()  # the IDs of scripts, and of those that have started some
log_handlers = []  # of scripts, and not of a module that they share
OWN_PATH, OWN_FOLDERS = sys.path, tuple(folder + "/" for folder in sys.path)
modules = Modules()
modules.project = Project()
PATH = sys.path = Path()
builtins.__import__, importlib.import_module = import_name, import_module
forks = Forks()
os.register_at_fork(before=forks.before, after_in_parent=forks.in_parent, after_in_child=forks.in_child)
INPUT = sys.stdin = open(os.devnull)
INPUT.close = bool  # exit() closes it, and other scripts read on
LOG = sys.stdout = sys.__stdout__ = Log(engine.OUTPUT, sys.__stdout__)
ERRORS = sys.stderr = sys.__stderr__ = Log(engine.WARNINGS, sys.__stderr__)
warnings.showwarning = show_warning
warnings.filterwarnings("ignore", "This process .* is multi-threaded", DeprecationWarning)  # a run always is
OWN_ENVIRONMENT, os.environ = os.environ, Environment()
sys.modules["__main__"] = Main("__main__")
os._exit, os.execve, os.execv, os.umask = leave, execve, execve, umask
atexit.register, atexit.unregister, signal.signal = register, unregister, handle
logging.basicConfig = set_up_logging
signal.alarm, signal.setitimer = of_process(signal.alarm), of_process(signal.setitimer)
os.system = system
os.write = write
os.posix_spawn, os.posix_spawnp = posix_spawn, posix_spawnp
_posixsubprocess.fork_exec = fork_exec
subprocess.Popen = Popen
threading.Thread.start, threading.excepthook = start, show_failure
)py";

}  // namespace Brantex::Python
