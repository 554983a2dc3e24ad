"""Names each file of Src/Core that includes something of a layer behind its own. Their order is that of the table in ARCHITECTURE.md."""
import pathlib, re, sys

top = pathlib.Path(__file__).resolve().parent.parent
table = re.search(r"^Src/Core/ .*\n((?:  .+\n)+)", (top / "ARCHITECTURE.md").read_text(), re.M).group(1)
layers = [name.strip("/") for line in table.splitlines() for name in re.split(r"\s{2,}", line.strip())[0].split()]
faults = []


def layer_of(path):
    room = re.sub(r"[/.].*", "", path)
    if "/" in path and room not in layers:
        sys.exit(f"{room}/ stands in no line of the table in ARCHITECTURE.md")
    return next((i for i, name in enumerate(layers) if name.removesuffix(".h") == room), len(layers) - 1)  # what has no line stands on all others, as Init.h


for file in sorted((top / "Src/Core").rglob("*.[hc]*")):
    path = file.relative_to(top / "Src/Core").as_posix()
    if file.name.endswith("_test.cpp") or file.name.startswith("Test"):
        continue  # tests may run whole projects
    for included in re.findall(r'^#include "Core/(.+)"', file.read_text(), re.M):
        if layer_of(included) > layer_of(path):
            faults.append(f"{path} includes {included}, which comes behind it in the table of ARCHITECTURE.md")
print("\n".join(faults) or f"{len(layers)} layers, and none includes one behind it")
sys.exit(bool(faults))
