/*
 * Answers which media type belongs to a file name, going by its extension alone. The constructor
 * feeds three sources through Add into one map: the first table, the second table, then the
 * system's file. Add overwrites, so the order of the sources is their rank, and the last one that
 * lists an extension decides. Of lowers the extension as Add did, looks it up and falls back to
 * application/octet-stream. MimeTypeOf keeps one instance for the whole process, so the sources
 * are read once, at its first call.
 */
#include "Core/Libraries/HttpClient/MimeTypes.h"

#include "Core/Utils/Path.h"
#include "Platform/Text.h"

namespace Brantex {
namespace {

// Each line is a type and its extensions, as in the system's own file.
const char usual[] = R"(
application/base64 mme
application/binhex hqx
application/book boo
application/clariscad cca
application/drafting drw
application/dsptype tsp
application/freeloader frl
application/futuresplash spl
application/groupwise vew
application/hta hta
application/iges ige igs
application/inf inf
application/java class
application/mac-compactpro cpt
application/marc mrc
application/mbedlet mbd
application/mcad mcd
application/mime aps
application/msword doc dot w6w wiz wor
application/netmc mcp
application/octet-stream a arc arj b com dum exe i l lha lhx lzh lzx n o psd q savem sea u w x zoo moo par
application/oda oda
application/pdf pdf
application/pkcs-crl crl
application/pkcs10 p10
application/pkcs7-mime p7c p7m
application/pkcs7-signature p7s
application/postscript eps
application/pro_eng prt
application/ringing-tones rng
application/sdp sdp
application/set set
application/sla stl
application/smil smi
application/solids sol
application/sounder sdr
application/step ste stp
application/streamingmedia ssm
application/vda vda
application/vnd.fdf fdf
application/vnd.hp-hpgl hgl hpg
application/vnd.ms-pki.certstore sst
application/vnd.ms-pki.pko pko
application/vnd.ms-pki.seccat cat
application/vnd.ms-powerpoint pot ppa pps ppt ppz pwz
application/vnd.ms-project mpp
application/vnd.nokia.configuration-message ncm
application/vnd.rn-realplayer rnx
application/vnd.wap.wmlscriptc wmlsc
application/vnd.xara web
application/vocaltec-media-desc vmd
application/vocaltec-media-file vmf
application/wordperfect wp6 wpd
application/wordperfect6.0 w60
application/wordperfect6.1 w61 wp5
application/x-123 wk1
application/x-aim aim
application/x-authorware-bin aab
application/x-authorware-map aam
application/x-authorware-seg aas
application/x-bcpio bcpio
application/x-bsh bsh sha
application/x-bytecode.python pyc
application/x-bzip2 boz bz2
application/x-cdlink vcd
application/x-chat cha
application/x-cocoa cco
application/x-compress z
application/x-compressed tgz
application/x-conference nsc
application/x-cpio cpi
application/x-csh csh
application/x-deepv deepv
application/x-director dcr dir dxr
application/x-dvi dvi
application/x-elc elc
application/x-envoy env evy
application/x-freelance pre
application/x-gsp gsp
application/x-gss gss
application/x-gtar gta
application/x-gzip gzi xgz
application/x-hdf hdf
application/x-helpfile hel hlp
application/x-ima ima
application/x-internett-signup ins
application/x-java-commerce jcm
application/x-koan skd skm skp skt
application/x-latex latex ltx
application/x-livescreen ivy
application/x-lotus wq1
application/x-macbinary bin
application/x-magic-cap-package-1.0 mc$
application/x-mif mif
application/x-mix-transfer nix
application/x-mplayer2 asx
application/x-msexcel xla xlb xlc xld xlk xll xlm xls xlt xlv xlw
application/x-navi-animation ani
application/x-navidoc nvd
application/x-navimap map
application/x-netcdf cdf
application/x-newton-compatible-pkg pkg
application/x-nokia-9000-communicator-add-on-software aos
application/x-omc omc
application/x-pagemaker pm4 pm5
application/x-pcl pcl
application/x-pixclscript plx
application/x-pkcs12 p12
application/x-pkcs7-certreqresp p7r
application/x-pkcs7-signature p7a
application/x-project mpc mpt mpv mpx
application/x-qpro wb1
application/x-rpm rpm
application/x-shockwave-flash swf
application/x-sit sit
application/x-sprite spr sprit
application/x-sv4cpio sv4cpio
application/x-sv4crc sv4cr
application/x-tar tar
application/x-tbook sbk tbk
application/x-tcl tcl
application/x-tex tex
application/x-texinfo texinfo
application/x-troff r t
application/x-troff-man man
application/x-ustar ustar
application/x-visio vsd vst vsw
application/x-vnd.audioexplosion.mzz mzz
application/x-vnd.ls-xpix xmz
application/x-wais-source src wsr
application/x-wintalk wtk
application/x-world svr
application/x-wri wri
application/x-x509-ca-cert cer crt der
application/x-xpinstall xpi
application/xml xsr
audio/aiff aif
audio/basic snd
audio/make fun pfunk
audio/mid rmi
audio/mod mod
audio/mpeg m2a mp2 mpg
audio/nspaudio lma
audio/s3m s3m
audio/tsp-audio tsi
audio/vnd.qcelp qcp
audio/voc voc
audio/voxware vox
audio/x-gsm gsd gsm
audio/x-jam jam
audio/x-liveaudio lam
audio/x-mpequrl m3u
audio/x-pn-realaudio ram rmm rmp
audio/x-psid sid
audio/x-twinvq vqf vql
audio/x-twinvq-plugin vqe
audio/x-vnd.audioexplosion.mjuicemediafile mjf
audio/x-wav wav
chemical/x-pdb pdb xyz
i-world/i-vrml ivr
image/cmu-raster ras
image/fif fif
image/florian flo turbo
image/gif gif
image/ief ief
image/jpeg jfi
image/jutvision jut
image/naplps nap naplp
image/pict pic
image/pjpeg jpe jpg
image/png png
image/vasa mcf
image/vnd.dwg dwg dxf svf
image/vnd.fpx fpx
image/vnd.rn-realflash rof
image/vnd.wap.wbmp wbm
image/vnd.xiff xif
image/x-icon ico
image/x-jg art
image/x-jps jps
image/x-niff nif
image/x-pcx pcx
image/x-pict pct
image/x-portable-anymap pnm
image/x-portable-bitmap pbm
image/x-portable-graymap pgm
image/x-portable-pixmap ppm
image/x-quicktime qif qti
image/x-rgb rgb
image/x-tiff tif
image/x-windows-bmp bmp
image/x-xbitmap xbm
image/x-xpixmap xpm
image/x-xwd xwd
message/rfc822 mht mhtml mim
model/vnd.dwf dwf
model/vrml vrm wrl wrz
model/x-pov pov
multipart/x-zip zip
music/x-karaoke kar
paleovu/x-pv pvu
text/asp asp
text/css css
text/ecmascript j
text/html acg htm htmls htx
text/plain con def g idc lis log lst mar sdm txt
text/richtext rtf rtx
text/scriplet wsc
text/sgml sgm
text/tab-separated-values tsv
text/uri-list uni unv uri
text/vnd.abc abc
text/vnd.fmi.flexstor flx
text/vnd.wap.wml wml
text/webviewhtml htt
text/x-asm asm s
text/x-audiosoft-intra aip
text/x-c c
text/x-c++ c++ cpp cxx
text/x-component htc
text/x-d d
text/x-e e
text/x-fortran f f77 f90 for
text/x-h h
text/x-java-source jav
text/x-la-asf lsx
text/x-m m
text/x-pascal p pas
text/x-script hlb
text/x-script.ksh ksh
text/x-script.lisp lsp
text/x-script.rexx rex
text/x-script.scheme scm
text/x-script.tcsh tcs
text/x-script.zsh zsh
text/x-server-parsed-html shtml ssi
text/x-setext etx
text/x-speech spc tal
text/x-uil uil
text/x-uuencode uue
text/x-vcalendar vcs
text/xml xml
video/animaflex afl
video/avs-video avs
video/fli fli
video/mpeg m1v m2v mpa mpe
video/quicktime mov
video/vdo vdo
video/vivo viv
video/vosaic vos
video/x-amt-demorun xdr
video/x-atomic3d-feature fmf
video/x-dv dif
video/x-isvideo isu
video/x-motion-jpeg mjp
video/x-mpeg mp3
video/x-ms-asf asf
video/x-msvideo avi
video/x-qtc qtc
video/x-sgi-movie movie
windows/metafile wmf
x-conference/x-cooltalk ice
x-music/x-midi mid
x-world/x-3dmf 3dm qd3
x-world/x-vrt vrt
)";

// What systems register besides, or instead: not every machine has the file that says so.
const char registered[] = R"(
application/gzip gz
application/json json
application/vnd.openxmlformats-officedocument.presentationml.presentation pptx
application/vnd.openxmlformats-officedocument.spreadsheetml.sheet xlsx
application/vnd.openxmlformats-officedocument.wordprocessingml.document docx
application/zip zip
image/jpeg jpe jpeg jpg
image/svg+xml svg
image/webp webp
text/csv csv
text/html html
text/markdown md
)";

}  // namespace

// The order of the Add calls ranks the sources. For jpg the first table says image/pjpeg and the
// second image/jpeg, so jpg ends as image/jpeg unless the system's file names another type. In the
// same way zip goes from multipart/x-zip to application/zip. Swapping the two tables would bring
// the first one's answers back.
TMimeTypes::TMimeTypes(const std::string& systemFile) {
  // Both raw strings begin with a line break. That gives an empty first line, from which Add
  // stores nothing.
  for (const char* lines : {usual, registered}) Add(std::istringstream(lines));
  // A file that can't be opened leaves the stream failed, so the loop in Add ends before its first
  // turn and the tables stand alone. No error is raised for it.
  Add(std::ifstream(systemFile));
}

// Takes string and file streams alike, as both derive from std::istream, and reads to the end.
// Entries are added to the map or replace what is there; none is removed.
void TMimeTypes::Add(std::istream&& lines) {
  for (std::string line; std::getline(lines, line);) {
    // What follows a # is a comment. Without one find gives npos, and substr then takes the whole
    // line.
    std::istringstream words(line.substr(0, line.find('#')));
    std::string type, extension;
    // The first word is the type and each further one an extension: "image/jpeg jpe jpeg jpg"
    // makes three entries. A line with a type alone, or an empty one, makes none. Words end at any
    // white space, so tabs and a trailing carriage return don't get into a key. Keys are lowered
    // here because Of lowers the name it looks up; if only one of them did so, capitals would not
    // be found.
    for (words >> type; words >> extension;) FTypes[Text::Lower(extension)] = type;
  }
}

// Only what follows the last dot counts: "a.tar.gz" is looked up as gz. A name that ends in a dot
// gives an empty key, which Add can't have stored, and so gets the fallback.
std::string TMimeTypes::Of(std::string_view fileName) const {
  std::string name = Text::Lower(TPathUtils::Native(fileName));
  // Searching for a dot or a slash at once finds whichever comes last. If that is the slash, the
  // dots before it belong to directories and the name has no extension.
  size_t dot = name.find_last_of("./");
  // npos is tested before name[dot] is read, since a name without either character has no such
  // index. dot + 1 leaves the dot out, as the keys have none.
  auto found = dot != name.npos && name[dot] == '.' ? FTypes.find(name.substr(dot + 1)) : FTypes.end();
  return found == FTypes.end() ? "application/octet-stream" : found->second;
}

std::string MimeTypeOf(std::string_view fileName) {
  // Built at the first call, which C++ guards when several threads arrive at once; afterwards it
  // is const and only read. A change to the system's file isn't seen until the process starts
  // anew.
  static const TMimeTypes types("/etc/mime.types");
  return types.Of(fileName);
}

}  // namespace Brantex
