local Point = {}
Point.__index = Point
function Point.new(x, y)
    local self = setmetatable({}, Point)
    self.x = x
    self.y = y
    return self
end
function Point:sum() return self.x + self.y end
local total = 0
for i = 1, 3000000 do total = total + Point.new(1, 2):sum() end
print(total)
