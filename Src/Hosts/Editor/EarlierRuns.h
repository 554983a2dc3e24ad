#pragma once
#include "Core/Logging/HistoryItem.h"
#include "Hosts/Editor/Look.h"

namespace Brantex {

// One call of `corvane log` at a time, in a process of its own: it also reads what a run still writes, and a log that this program opened would keep runs
// out. The next call, or the end of this object, drops the answer to the one before.
class TLogCall : public QObject {
 public:
  using TTake = std::function<void(const QByteArray& part)>;
  using TEnd = std::function<void(const QString& error)>;  // empty when all went well
  void Ask(const QStringList& words, const TTake& take, const TEnd& end);
  void Drop();
  bool IsActive() const { return FRunner; }
  ~TLogCall() override { Drop(); }

 private:
  QPointer<QProcess> FRunner;
};

// The lines of a log of any length: only those in view become texts.
class TLogLines : public QAbstractListModel {
 public:
  void Clear();
  void Add(const QByteArray& part);
  void Mark(const std::string& text);      // the lines that have it
  int NextMarked(int from, int by) const;  // -1: there is none
  int Failure() const;                     // the end of what the first step that failed has said; -1: none has
  int StepAt(int line) const;              // the number of the step that has said it, from 0; -1: none has
  QString Text(int line, int most = 20000) const;
  int rowCount(const QModelIndex& parent = {}) const override { return parent.isValid() ? 0 : int(FStarts.size()); }
  QVariant data(const QModelIndex& index, int role) const override;

 private:
  std::string_view Line(int line) const;
  QByteArray FText;
  std::vector<qsizetype> FStarts;  // of the lines that are whole
  qsizetype FRead = 0, FLongest = 0;
  std::string FMarked;
};

// How many runs succeeded and failed, as bars beside each other.
class TRunBars : public QWidget {
 public:
  TRunBars() { setMinimumHeight(96); }
  void Show(TStatsList figures);

 protected:
  void paintEvent(QPaintEvent* event) override;
  bool event(QEvent* event) override;

 private:
  size_t First() const;  // of those that have room
  QRectF Place(size_t index) const;
  TStatsList FFigures;
};

// The window of a project's runs: when they succeeded, what their logs say, a search in all of them.
class TEarlierRuns : public QWidget {
 public:
  TEarlierRuns(QWidget* parent, const QString& project);
  const QString& Project() const { return FProject; }
  std::function<bool(const std::string& actionID)> OnStep;  // leads to it; false: the project doesn't have it
  void Refresh();

 protected:
  void changeEvent(QEvent* event) override;
  void resizeEvent(QResizeEvent* event) override;

 private:
  struct TRun {
    QString ID, Time, About;
    TMwBuildHistoryItem Item;  // what is counted of it
    bool HasLines = false, Found = false;
  };
  static TRun ReadRun(const QJsonObject& json);
  void AddKeys();
  void ShowRuns();
  QTreeWidgetItem* NewItem(const TRun& run) const;
  bool IsShown(const TRun& run) const;
  void ShowFigures();
  void ShowState();
  void Search();
  void ShowLog();
  void GoToMarked(int by);
  void GoTo(int line);
  void GoToStep();
  void OpenPage();
  void Delete();
  QString ChosenID() const;
  const TRun* Chosen() const;
  QStringList Words(const QStringList& options) const { return QStringList{"log", FProject} + options; }

  const QString FProject;
  std::vector<TRun> FRuns;
  QString FLogID, FError;
  bool FIsFiltered = false;
  QTimer FSearchLater;
  TLogLines FLines;
  QLineEdit* FSearch = new QLineEdit;
  QCheckBox* FOnlyFailed = new QCheckBox("Only &failed");
  QComboBox* FKind = new TDropDown;
  TRunBars* FBars = new TRunBars;
  TRowTree* FList = new TRowTree(0);
  QListView* FLog = new QListView;
  QLabel *FState = Label("", "faint"), *FAbout = Label("", "faint");
  QSplitter* FSplit = new QSplitter;
  QPushButton *FOpen = new QPushButton("&Open in browser"), *FDelete = new QPushButton("&Delete…");
  TLogCall FListing, FSearching, FReading, FWriting, FDeleting, FStep;  // last: they call what stands above
};

}  // namespace Brantex
