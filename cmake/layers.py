"""Names each file of Src/Core that includes something of a layer below its own. The order of the layers is that of the table in ARCHITECTURE.md."""
import pathlib, re, sys

top = pathlib.Path(__file__).resolve().parent.parent
table = re.search(r"^Src/Core/ .*\n((?:  .+\n)+)", (top / "ARCHITECTURE.md").read_text(), re.M).group(1)
layers = [name.strip("/") for line in table.splitlines() for name in re.split(r"\s{2,}", line.strip())[0].split()]
faults = []


def layer_of(path):
    room = re.sub(r"[/.].*", "", path)
    if "/" in path and room not in layers:
        sys.exit(f"{room}/ stands in no line of the table")
    return next((i for i, name in enumerate(layers) if name.removesuffix(".h") == room), len(layers))  # Init.h and its like stand on all others


for file in sorted((top / "Src/Core").rglob("*.[hc]*")):
    path = file.relative_to(top / "Src/Core").as_posix()
    if file.name.endswith("_test.cpp") or file.name.startswith("Test"):
        continue  # tests may run whole projects
    for included in re.findall(r'^#include "Core/(.+)"', file.read_text(), re.M):
        if layer_of(included) > layer_of(path):
            faults.append(f"{path} includes {included}, which stands below it")
print("\n".join(faults) or f"{len(layers)} layers, and none includes one below it")
sys.exit(bool(faults))
