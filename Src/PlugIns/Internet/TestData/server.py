"""Servers for tests: server.py KIND FOLDER [WORD ...]. Writes its port as the first line and serves until it is ended.

KIND is smtp, pop3, nntp or telnet. What a client says goes to FOLDER/said, each mail or article to FOLDER/N.eml and what Python reads in it to
FOLDER/N.txt. The words change what the server does: "auth" wants the login anna with Kolibri-77, "busy" keeps the first mail but says it didn't,
"closed" takes no articles, "cram" offers a way to log in that it has no secrets for, "gone" breaks off once it has an article or a console's word, "one" takes one mail over each connection, "patient" reads no mail before
FOLDER/go is there (or 8 seconds have passed); a command of SMTP, or "." for the end of a mail, is never answered.
"""
import base64
import email
import email.policy
import os
import select
import socket
import struct
import sys
import threading
import time

kind, folder, words = sys.argv[1], sys.argv[2], sys.argv[3:]
os.makedirs(folder, exist_ok=True)
LOGIN = ("anna", "Kolibri-77")


def digest(data):
    """The headers that people see, then each part with what its own headers say and its content; a long one only as its size."""
    message = email.message_from_bytes(data, policy=email.policy.default)
    names = ("From", "Sender", "Reply-To", "To", "Cc", "Bcc", "Newsgroups", "Subject", "X-Priority")
    lines = [f"{name}: {message[name]}" for name in names if message[name]]
    for part in message.walk():
        words = [part.get_content_type(), part.get_content_charset(), part.get_filename(), part["Content-ID"]]
        lines.append("[" + " ".join(word for word in words if word) + "]")
        if not part.is_multipart():
            content = part.get_payload(decode=True)
            text = content.decode(part.get_content_charset("ascii"), "replace").replace("\r\n", "\n").rstrip("\n")
            lines.append(f"{len(content)} bytes" if len(content) > 200 else text)
    return "\n".join(lines) + "\n"


class Client:
    count = 0
    refused = set()

    def __init__(self, connection):
        self.connection = connection
        self.lines = connection.makefile("rb")
        self.logged_in = "auth" not in words

    def say(self, text):
        self.connection.sendall(text.encode() + b"\r\n")

    def hear(self):
        line = self.lines.readline().decode(errors="replace").rstrip("\r\n")
        with open(folder + "/said", "a") as f:
            f.write(line + "\n")
        return line

    def keep_message(self):
        lines = []
        while (line := self.lines.readline()) != b".\r\n":
            if not line:
                with open(folder + "/said", "a") as f:
                    f.write("(broken off)\n")
                raise StopIteration
            lines.append(line[1:] if line.startswith(b".") else line)
        data = b"".join(lines)
        Client.count += 1
        with open(f"{folder}/{Client.count}.eml", "wb") as f:
            f.write(data)
        with open(f"{folder}/{Client.count}.txt", "w") as f:
            f.write(digest(data))

    def serve(self):
        try:
            getattr(self, kind)()
        except (OSError, StopIteration):
            pass
        self.connection.close()

    def smtp(self):
        self.say("220 ready")
        mails = 0
        while line := self.hear():
            command = line.upper()
            if command.startswith("EHLO"):
                ways = "CRAM-MD5 PLAIN" if "cram" in words else "PLAIN"
                self.say(f"250-here\r\n250-AUTH {ways}\r\n250 HELP" if "auth" in words else "250 here")
            elif command == "AUTH CRAM-MD5":
                self.say("334 PDE+")
                self.hear()
                return self.say("535 no such secret")
            elif command.startswith("AUTH PLAIN"):
                token = line[11:]
                if not token:
                    self.say("334 ")
                    token = self.hear()
                self.logged_in = tuple(base64.b64decode(token).decode().split("\0")[1:]) == LOGIN
                self.say("235 welcome" if self.logged_in else "535-no such login\r\n535 ask Bert")
            elif command in words:
                time.sleep(60)
            elif command == "QUIT":
                return self.say("221 bye")
            elif not self.logged_in:
                self.say("530 log in first")
            elif command.startswith("RCPT TO:<NOBODY"):
                self.say("550 no such user here")
            elif command.startswith("RCPT TO:<LATER") and command not in Client.refused:
                Client.refused.add(command)
                self.say("450 come again")
            elif command.startswith("MAIL") and "one" in words and mails == 1:
                return self.say("421 that was all")
            elif command == "DATA":
                self.say("354 go on")
                end = time.monotonic() + 8
                while "patient" in words and time.monotonic() < end and not os.path.exists(folder + "/go"):
                    time.sleep(0.02)
                self.keep_message()
                if "." in words:
                    time.sleep(60)
                mails += 1
                self.say("451 try again" if "busy" in words and Client.count == 1 else "250 kept")
            else:
                self.say("250 fine")

    def pop3(self):
        self.say("+OK ready")
        name = ""
        while line := self.hear():
            if line.startswith("USER "):
                name = line[5:]
            good = line == "QUIT" or line.startswith("USER ") or (name, line[5:]) == LOGIN or (self.logged_in and line == "NOOP")
            self.logged_in |= line.startswith("PASS ") and good
            self.say("+OK" if good else "-ERR no")

    def nntp(self):
        self.say("200 ready")
        while line := self.hear():
            if line.startswith("AUTHINFO USER "):
                self.say("381 and the word")
                self.logged_in = (line[14:], self.hear()[14:]) == LOGIN
                self.say("281 welcome" if self.logged_in else "481 no")
            elif line == "POST" and not self.logged_in:
                self.say("480 log in first")
            elif line == "POST" and "closed" in words:
                self.say("440 posting is not allowed")
            elif line == "POST":
                self.say("340 go on")
                self.keep_message()
                self.say("240 posted")
                if "gone" in words:
                    self.connection.setsockopt(socket.SOL_SOCKET, socket.SO_LINGER, struct.pack("ii", 1, 0))
                    self.lines.close()
                    return
            elif line == "QUIT":
                return self.say("205 bye")
            else:
                self.say("500 what?")

    def telnet(self):
        """Wants to echo, to know the terminal, and asks in Greek, one letter in two pieces."""
        question = "\x1b[1mΌνομα:".encode()
        self.connection.sendall(b"\xff\xfb\x01\xff\xfd\x18" + question[:5])
        time.sleep(0.05)
        self.connection.sendall(question[5:])
        answers = self.lines.read(6)
        name = self.hear()
        self.connection.sendall(name.encode() + b"\r\nWord for a{b:")
        word = self.hear()
        self.connection.sendall(word.encode() + b"\r\n" + (b"welcome" if (name, word) == LOGIN else b"no") + b"\r\n$ ")
        with open(folder + "/said", "a") as f:
            f.write(answers.hex() + "\n")
        if "gone" in words:
            self.lines.close()
            return
        while line := self.hear():
            time.sleep(0.2)  # a shell that loses its console meanwhile does nothing
            if not select.select([self.connection], [], [], 0)[0]:
                with open(folder + "/said", "a") as f:
                    f.write("done: " + line + "\n")


server = socket.create_server(("127.0.0.1", 0))
print(server.getsockname()[1], flush=True)
while True:
    threading.Thread(target=Client(server.accept()[0]).serve, daemon=True).start()
