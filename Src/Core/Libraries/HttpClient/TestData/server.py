"""A web server and proxy for tests: server.py [certificate-and-key [TLS version]]. Writes its port as the first line and serves until it is ended."""
import base64
import http.server
import select
import socket
import ssl
import sys
import time
import urllib.parse


class Handler(http.server.BaseHTTPRequestHandler):
    protocol_version = "HTTP/1.1"

    def log_message(self, *_):
        pass

    def body(self):
        return self.rfile.read(int(self.headers.get("Content-Length", 0)))

    def answer(self, status, body=b"", **headers):
        self.send_response(status)
        for name, value in headers.items():
            for line in value if isinstance(value, list) else [value]:
                self.send_header(name.replace("_", "-"), line)
        self.send_header("Content-Length", str(len(body)))
        self.end_headers()
        if self.command != "HEAD":
            self.wfile.write(body)

    def handle_request(self):
        if self.path == "/leave":
            self.close_connection = True
            return
        body = self.body()
        url = urllib.parse.urlsplit(self.path)
        query = dict(urllib.parse.parse_qsl(url.query))
        if url.scheme:
            return self.proxy()
        action = getattr(self, "on_" + url.path.split("/")[1], None)
        if action:
            return action(query)
        self.answer(200, f"{self.command} {self.path}\n{self.headers}".encode() + body, X_Test=["1", "2"])

    do_GET = do_HEAD = do_POST = do_PUT = do_PATCH = do_DELETE = handle_request

    def on_status(self, query):
        self.answer(int(query["code"]), b"as you like")

    def on_redirect(self, query):
        self.answer(int(query["code"]), b"elsewhere", Location=query["to"])

    def on_bytes(self, query):
        self.answer(200, b"x" * int(query["count"]), Content_Disposition='attachment; filename="../all x.bin"')

    def on_text(self, query):
        self.answer(200, bytes.fromhex(query["hex"]), Content_Type=query["type"])

    def on_slow(self, _):
        time.sleep(20)

    def on_broken(self, _):
        self.send_response(200)
        self.send_header("Content-Length", "1000")
        self.end_headers()
        self.wfile.write(b"only this")
        self.close_connection = True

    def on_otherwise(self, _):
        self.wfile.write(b"SSH-2.0-server\r\n")
        self.close_connection = True

    def on_basic(self, _):
        if self.headers.get("Authorization") == "Basic " + base64.b64encode(b"me:pa:ss").decode():
            return self.answer(200, b"welcome")
        self.answer(401, b"who?", WWW_Authenticate='Basic realm="test"')

    def on_ntlm(self, query):
        """Offers the stronger scheme too, for which the client has no ticket; any third message will do."""
        scheme, _, token = self.headers.get("Authorization", " ").partition(" ")
        message = base64.b64decode(token)[8:9] if scheme == "NTLM" else b""
        if message == b"\x03":
            return self.answer(200, b"welcome")
        if message == b"\x01":
            time.sleep(float(query.get("think", 0)))
            challenge = b"NTLMSSP\0" + bytes([2, 0, 0, 0]) + bytes(8) + bytes([1, 2, 0, 0]) + b"12345678" + bytes(16)
            return self.answer(401, WWW_Authenticate="NTLM " + base64.b64encode(challenge).decode())
        self.answer(401, WWW_Authenticate=["Negotiate", "NTLM"])

    def knows_user(self):
        if self.headers.get("Proxy-Authorization") == "Basic " + base64.b64encode(b"me:proxy").decode():
            return True
        self.answer(407, b"who?", Proxy_Authenticate='Basic realm="proxy"')

    def proxy(self):
        if self.knows_user():
            self.answer(200, b"by proxy: " + self.path.encode())

    def do_CONNECT(self):
        if not self.knows_user():
            return
        host, port = self.path.rsplit(":", 1)
        with socket.create_connection((host, int(port))) as server:
            self.send_response(200)
            self.end_headers()
            ends = {self.connection: server, server: self.connection}
            while True:
                for end in select.select(list(ends), [], [])[0]:
                    data = end.recv(65536)
                    if not data:
                        self.close_connection = True
                        return
                    ends[end].sendall(data)


server = http.server.ThreadingHTTPServer(("127.0.0.1", 0), Handler)
server.handle_error = lambda *_: None  # clients go away as they like
if len(sys.argv) > 1:
    context = ssl.SSLContext(ssl.PROTOCOL_TLS_SERVER)
    context.load_cert_chain(sys.argv[1])
    if len(sys.argv) > 2:
        context.set_ciphers("ALL:@SECLEVEL=0")
        context.minimum_version = context.maximum_version = ssl.TLSVersion[sys.argv[2]]
    server.socket = context.wrap_socket(server.socket, server_side=True)
print(server.server_port, flush=True)
server.serve_forever()
