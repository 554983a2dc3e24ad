#pragma once
#include <string>
#include <vector>

namespace Brantex {

struct TMailbox {
  std::string Name, Address;
};

// The address without blanks around it. Raises EFailAction for one that a server would read as a command or as several addresses.
std::string CheckedAddress(const std::string& text);

std::string NewMessageID();

// What a mail or a news article says: a text, a page with or without a text beside it, and files.
struct TMessageContent {
  std::string Text, Html;  // without a page there is the text alone
  std::string Charset;     // of both; UTF-8 when it is empty or lacks a character of the text
  std::vector<std::string> Attachments;
};

struct TMessageHead {
  TMailbox From, Sender, ReceiptTo;  // the last two may be empty
  std::vector<TMailbox> ReplyTo, To, CopyTo;
  std::string Subject, Program;
  std::string ID;          // empty: a new one
  std::string Newsgroups;  // of an article
  int Priority = 2;        // from 0, the highest, to 4
};

// Both forms have lines that end with CR LF; a head and a content make a whole message. The content of one may follow many heads.
std::string ComposeContent(const TMessageContent& content);  // raises EFOpenError for a file that can't be read
std::string ComposeHead(const TMessageHead& head);           // with a date, and an ID of its own unless it has one

}  // namespace Brantex
