/*
 * Checks the hint that names a place of a given list at which nothing is mounted, and the refusal
 * made from that hint. The list is passed in, so a folder of the test can play the missing disk.
 */
#include "Core/Utils/PathFaults.h"

#include "TestSupport.h"

namespace Brantex {

TEST(PathFaults, NameADiskThatIsNotMounted) {
  const TTempDir dir;
  std::filesystem::create_directories(dir / "disk/daily");
  std::filesystem::create_symlink(dir / "disk", dir / "link");
  // /proc plays the place that is mounted, the test's own folder the one that is not.
  const std::vector<std::string> places = {"/proc", dir / "disk"};
  const std::string hint = "Nothing is mounted at " + (dir / "disk") + ", which /etc/fstab has a disk or share for";
  for (const char* path : {"disk", "disk/", "disk/daily/new", "link/daily"})
    EXPECT_EQ(PathFaults::HintOfMount(dir / path, places), hint) << path;
  for (const std::string& path : {dir / "diskette", dir / "", std::string("/proc/self"), std::string("/")})
    EXPECT_EQ(PathFaults::HintOfMount(path, places), "") << path;
  EXPECT_EQ(MissingDisk(dir / "link/daily", places), "") << "the folder is in use";
  // Once the folder is empty the same place is refused, also by way of the link.
  std::filesystem::remove_all(dir / "disk/daily");
  const std::string refusal = hint + ". If that is gone for good, delete its line there";
  for (const char* path : {"disk", "disk/", "disk/daily/new", "link"}) EXPECT_EQ(MissingDisk(dir / path, places), refusal) << path;
  std::filesystem::remove_all(dir / "disk");
  EXPECT_EQ(MissingDisk(dir / "disk/daily", places), refusal);
  EXPECT_EQ(MissingDisk(dir / "diskette", places), "");
}

}  // namespace Brantex
