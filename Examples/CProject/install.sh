#!/bin/sh
# Installs greet 1.2.3
install -m 755 greet "${1:-/usr/local/bin}"
