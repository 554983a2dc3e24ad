#include <stdio.h>
#include <string.h>

#define VERSION "1.2.3"

int main(int count, char **words) {
  if (count > 1 && strcmp(words[1], "--version") == 0) puts(VERSION);
  else printf("Hello, %s!\n", count > 1 ? words[1] : "World");
  return 0;
}
