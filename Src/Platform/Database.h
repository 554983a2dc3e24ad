#pragma once
#include <cstdint>
#include <memory>
#include <optional>
#include <span>
#include <string>
#include <string_view>
#include <tuple>
#include <type_traits>

#include "Platform/DateTime.h"
#include "Platform/Exception.h"

struct sqlite3;
struct sqlite3_stmt;

// One database file, embedded in the program (SQLite). Every failure raises EDatabaseError.
namespace Brantex {

struct EDatabaseError : Exception {
  enum TKind { Locked, Damaged, Unfit, ReadOnly, Constraint, Other };
  EDatabaseError(TKind kind, const std::string& message) : Exception(message), Kind(kind) {}
  TKind
      Kind;  // Locked: another connection has it; Damaged: the file is corrupt or no database at all; Unfit: its tables are not those of the statement
};

// A prepared statement with "?" for its values, which are bound and never pasted in:
//   insert.Run(id, text);    or    for (select.Open(id); select.Next();) use(select.Text(0));
class TStatement {
 public:
  TStatement() = default;

  template <class... A>
  void Run(const A&... values) {
    Start();
    int index = 0;
    (Bind(++index, values, false), ...);
    Finish();
  }
  // The same for several rows in one, such as VALUES (?, ?), (?, ?). `values` ties what a row holds.
  template <class TRow, class F>
  void RunFor(std::span<const TRow> rows, F values) {
    Start();
    int index = 0;
    for (const TRow& row : rows) std::apply([&](const auto&... value) { (Bind(++index, value, false), ...); }, values(row));
    Finish();
  }
  // The values are copied. The rows must not be read past a change of the same tables.
  template <class... A>
  TStatement& Open(const A&... values) {
    Start();
    int index = 0;
    (Bind(++index, values, true), ...);
    return *this;
  }
  bool Next();  // false after the last row; the statement can be opened again then
  void Close();

  // Columns of the current row, from 0. Null reads as 0 or empty.
  int64_t Int(int column) const;
  double Double(int column) const;
  std::string_view View(int column) const;  // until the next call of Next, Open or Run
  std::string Text(int column) const { return std::string(View(column)); }
  TDateTime DateTime(int column) const { return {Double(column)}; }
  bool IsNull(int column) const;

 private:
  friend class TDatabase;
  struct TFinalize {
    void operator()(sqlite3_stmt* statement) const;
  };
  void Start();
  void Finish();
  template <class T>
  void Bind(int index, const std::optional<T>& value, bool copy) {
    if (value) Bind(index, *value, copy);
    else BindNull(index);
  }
  template <class T>
  void Bind(int index, const T& value, bool copy) {
    if constexpr (std::is_same_v<T, std::nullptr_t>) BindNull(index);
    else if constexpr (std::is_same_v<T, TDateTime>) BindDouble(index, value.Value);
    else if constexpr (std::is_floating_point_v<T>) BindDouble(index, value);
    else if constexpr (std::is_integral_v<T> || std::is_enum_v<T>) BindInt(index, int64_t(value));
    else BindText(index, value, copy);
  }
  void BindNull(int index);
  void BindInt(int index, int64_t value);
  void BindDouble(int index, double value);
  void BindText(int index, std::string_view value, bool copy);
  std::unique_ptr<sqlite3_stmt, TFinalize> FStatement;
};

class TDatabase {
 public:
  // Exclusive keeps every other connection out while the database is open. A file that is missing is made. Waits up to half a second for
  // another connection that is about to end.
  enum TAccess { Exclusive, ReadOnly };
  TDatabase(const std::string& fileName, TAccess access);
  ~TDatabase();
  TDatabase(const TDatabase&) = delete;
  TDatabase& operator=(const TDatabase&) = delete;

  void Execute(const std::string& sql);  // one or more statements without values
  // The statement must go before the database. SQL can also call ContainsText(text, lowerCasePart), which ignores the case of every letter.
  TStatement Prepare(const std::string& sql);
  template <class... A>
  int Run(const std::string& sql, const A&... values) {  // answers the number of rows changed
    Prepare(sql).Run(values...);
    return Changes();
  }
  int64_t LastInsertID() const;
  int Changes() const;
  bool InTransaction() const;

 private:
  struct TClose {
    void operator()(sqlite3* database) const;
  };
  std::unique_ptr<sqlite3, TClose> FDatabase;
};

}  // namespace Brantex
