# The default layouts, for 1280 x 720. tools/new-card/layouts.sh writes them into the archive.
# A box is [x, y, width, height]. Those of video windows have an x and a width that are multiples of 8, and all
# have even numbers, so that they fit 1920 x 1080 exactly.

def BACKDROP: "0B0D1180";
def PANEL: "1C202880";
def OUTLINE: "3A414F80";
def WHITE: "F2F4F880";
def GREY: "A0A8B880";
def ALARMS: {minor: "F0C81880", major: "FF801080", critical: "D8182080"};
def LAMPS: {red: "FF202880", green: "20E05080", amber: "FFB01880"};
def CLEAR: "00000000";
def FONT: {"12": 1, "16": 2, "20": 3, "24": 4, "28": 5, "36": 6}["\(.)"];  # from pixels
def IMAGE: "59e4d9f943fa120aa3dcbae9bd065f0d124978a98748e5747d116e837b04b208";  # the digest of image_1.bmp

# ---- Pieces

def window($type; $name; $box):
  {type: $type, name: $name, x: $box[0], y: $box[1], width: $box[2], height: $box[3]};

def text($name; $box; $pixels; $colour; $ground):
  window("label"; $name; $box)
  + {class: "label", props: {font_size: ($pixels | FONT)},
     theme: {bg_colour: $ground, text_colour: $colour, bdr_colour: CLEAR, bdr_width: 0}};

def caption($words; $box): text($words; $box; 16; GREY; CLEAR) | .props.text = $words;

def panel($name; $box; $children):
  window("rect"; $name; $box)
  + {theme: {bg_colour: PANEL, bdr_colour: OUTLINE, bdr_width: 2}, children: $children};

def any_of($faults): {trig_mode: "or", faults: $faults | map({type: "video", index: .})};
def alarms:
  {type: "trigger", critical: any_of(["vid_loss"]), major: any_of(["vid_frozen", "vid_black"]),
   minor: any_of(["aud_loss_g1_c1", "aud_loss_g1_c2", "aud_low_g1_c1", "aud_low_g1_c2"])};

# What lights it by TSL 3.1 is a minor alarm, and so is the colour red of TSL 4.0 and 5.0.
def tally($name; $box; $index; $dark; $lit):
  text($name; $box; 12; CLEAR; $dark) + {class: "tally", data: {type: "umd_data", dynamic: true, tally_index: $index}}
  | .theme += ({minor: $lit, major: LAMPS.green, critical: LAMPS.amber} | map_values({bg_colour: ., bdr_colour: CLEAR}));

def fault($box; $pixels):
  text("Fault"; $box; $pixels; CLEAR; CLEAR) + {class: "fault", data: alarms}
  | .props.scroll_mode = "flip"
  | .theme += (ALARMS | map_values({bg_colour: ., text_colour: BACKDROP, bdr_colour: CLEAR}))
  | .theme.critical.text_colour = WHITE;

def bars($box; $channels):
  window("lvl_bar"; "Sound"; $box)
  + {props: {font_size: (12 | FONT)}, data: {type: "lvl_bar_plink", channels: $channels}};

def clock($box; $pixels; $ground):
  text("Clock"; $box; $pixels; WHITE; $ground) + {class: "digital_clock", data: {type: "sys_time"}};

# An input with all that belongs to it. The sizes of its children follow its height.
def monitor($input; $box):
  $box[2] as $w | $box[3] as $h
  | (if $h < 180 then {row: 22, font: 16, small: 12, bar: 10, name: 140, fault: 192}
     elif $h < 280 then {row: 26, font: 16, small: 16, bar: 10, name: 180, fault: 256}
     elif $h < 600 then {row: 34, font: 24, small: 20, bar: 14, name: 280, fault: 336}
     else {row: 52, font: 36, small: 28, bar: 22, name: 480, fault: 480} end) as $size
  | (if $h < 600 then 8 else 24 end) as $inset
  | $size.row as $row | (($w - $size.name) / 2) as $left | ($h - $inset - $row) as $foot
  | window("video"; "Input \($input)"; $box)
  + {src: $input,
     theme: ({bg_colour: PANEL, bdr_colour: OUTLINE, bdr_width: 2, vidloss_mode: "colour", vidloss_colour: PANEL}
             + (ALARMS | map_values({bdr_colour: ., bdr_width: 4}))),
     data: alarms,
     children: [
       text("Name"; [$left, $foot, $size.name, $row]; $size.font; WHITE; BACKDROP)
         + {class: "umd", data: {type: "input_name"}},
       tally("Red tally"; [$left - $row, $foot, $row, $row]; 1; "40141880"; LAMPS.red),
       tally("Green tally"; [$left + $size.name, $foot, $row, $row]; 2; "12341C80"; LAMPS.green),
       bars([$w - $inset - 2 * $size.bar, $inset, 2 * $size.bar, $h - 2 * $inset]; [0, 1]),
       fault([($w - $size.fault) / 2, $inset, $size.fault, $row]; $size.small)]};

def header($title; $margin):
  panel("Header"; [0, 0, 1280, 40];
        [(caption($title; [$margin, 0, 400, 40]) | .props.horz_align = "left"), clock([560, 0, 160, 40]; 28; CLEAR)])
  | .theme.bdr_width = 0;

# ---- The layouts

def grid($n; $w; $h; $gap):
  ((1280 - $n * ($w + $gap) + $gap) / 2) as $margin
  | [range($n * $n)
     | monitor(. + 1; [$margin + . % $n * ($w + $gap), 40 + $gap + (. / $n | floor) * ($h + $gap), $w, $h])]
  + [header("Inputs 1 to \($n * $n)"; $margin)];

def dial($name; $x; $face; $data):
  window("analog_clock"; $name; [$x, 22, 128, 128]) + {theme: {clock_face: $face}, data: $data},
  caption($name; [$x, 166, 128, 26]);

def demo:
  [(monitor(1; [16, 56, 768, 432])
    | .props = {grat_safe_zone_90: true, grat_safe_zone_80: true}
    | .children += [text("Standard"; [8, 8, 144, 26]; 16; WHITE; BACKDROP)
                    + {data: {type: "status", status_mode: "vid_std"}}]),
   monitor(2; [800, 56, 368, 208]),
   monitor(3; [800, 280, 368, 208]),
   monitor(16; [16, 504, 352, 200]),
   panel("Levels"; [1184, 56, 80, 432]; [bars([4, 8, 72, 416]; [0, 1]) | .props.show_scales = true | .data.win = 1]),
   panel("Surround"; [384, 504, 192, 200];
         [window("sur_sound"; "Surround"; [16, 6, 160, 160])
            + {data: {type: "sur_sound", win: 1, ss_mode: "5.1", channels: [2, 1, 5, 4, 0, 3]},
               theme: {ok_bg_colour: "12341C80", warn_bg_colour: "38341080", err_bg_colour: "40141880"}},
          caption("Input 1 surround"; [8, 166, 176, 26])]),
   panel("Picture"; [592, 504, 192, 200];
         [window("image"; "Picture"; [16, 40, 160, 90]) + {props: {image: IMAGE}}, caption("Image 1"; [8, 166, 176, 26])]),
   panel("Clocks"; [800, 504, 464, 200];
         [dial("UTC"; 68; "face_1"; {type: "sys_time"}),
          dial("UTC - 5"; 268; "face_2"; {type: "sntp_time", time_offset: "05:00:00", ahead: false})]),
   header("Demo"; 16)];

def layouts:
  {fullscreen: [monitor(1; [0, 0, 1280, 720]) | .children += [clock([24, 24, 192, 52]; 36; BACKDROP)]],
   "2x2": grid(2; 560; 316; 16),
   "3x3": grid(3; 384; 216; 8),
   "4x4": grid(4; 264; 150; 16),
   demo: demo};

# ---- The text: a line for each window. The children of window 7 are 701, 702 ...

def members($base; $indent):
  [to_entries[] | ($base + .key + 1) as $id | .value
   | "\($indent)\"\($id)\": "
     + if .children then "\(del(.children) | tojson | rtrimstr("}")),\"children\":{\n"
                         + (.children | members(100 * $id; $indent + "  ")) + "}}"
       else tojson end]
  | join(",\n");

layouts[$name] | .[0].audio = 1
| "{\"width\":1280,\"height\":720,\"background\":{\"bg_colour\":\"\(BACKDROP)\"},\"windows\":{\n\(members(0; "  "))\n}}"
