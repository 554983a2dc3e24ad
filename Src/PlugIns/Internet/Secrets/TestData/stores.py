"""Stands in for the servers of secret stores: stores.py FOLDER. Writes its port as the first line.

FOLDER/answers has a line for each answer: METHOD PATH STATUS BODY; each is given once and goes from the file; one that redirects has the target as its body.
SERVER in it is this one.
What is asked for goes into FOLDER/calls. As a proxy it is every https server itself, with the certificate FOLDER/server.pem.
"""
import http.server
import pathlib
import ssl
import sys

folder = pathlib.Path(sys.argv[1])


def take_answer(request):
    lines = (folder / "answers").read_text().splitlines()
    line = next((line for line in lines if line.startswith(request + " ")), None)
    if not line:
        return "404", ""
    lines.remove(line)
    (folder / "answers").write_text("\n".join(lines))
    return line[len(request) + 1:].split(" ", 1)


class Handler(http.server.BaseHTTPRequestHandler):
    protocol_version = "HTTP/1.1"

    def log_message(self, *_):
        pass

    def do_CONNECT(self):
        self.send_response(200)
        self.end_headers()
        context = ssl.SSLContext(ssl.PROTOCOL_TLS_SERVER)
        context.load_cert_chain(folder / "server.pem")
        context.minimum_version = ssl.TLSVersion.TLSv1_3  # as careful companies have it
        Handler(context.wrap_socket(self.connection, server_side=True), self.client_address, self.server)
        self.close_connection = True

    def handle_request(self):
        body = self.rfile.read(int(self.headers.get("Content-Length", 0))).decode()
        headers = "".join(f"{name.lower()}: {value}\n" for name, value in self.headers.items())
        with open(folder / "calls", "a") as calls:
            calls.write(f"{self.command} {self.path}\n{headers}\n{body}\n")
        status, text = take_answer(f"{self.command} {self.path}")
        text = text.replace("SERVER", f"http://127.0.0.1:{server.server_port}")
        self.send_response(int(status))
        if status[0] == "3":
            self.send_header("Location", text)
        text = text.encode()
        self.send_header("Content-Length", str(len(text)))
        self.end_headers()
        self.wfile.write(text)

    do_GET = do_POST = do_PUT = handle_request


server = http.server.ThreadingHTTPServer(("127.0.0.1", 0), Handler)
server.handle_error = lambda *_: None
print(server.server_port, flush=True)
server.serve_forever()
