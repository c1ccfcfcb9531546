#pragma once

#include <Eigen/Dense>

#include "VexelCAD/library/teeth/ToothPose.h"

/// Gathers points of a body with the planes that they belong on, and then tells the small move that brings them there.
class PlaneStep {
public:
    explicit PlaneStep(const ml::vec3d& middle) : m_middle(middle) {}

    void Add(const ml::vec3d& from, const ml::vec3d& to, const ml::vec3d& normal, double weight) {
        const ml::vec3d turn = cross(from - m_middle, normal);
        const Eigen::Matrix<double, 6, 1> row(turn.x, turn.y, turn.z, normal.x, normal.y, normal.z);
        m_left.selfadjointView<Eigen::Lower>().rankUpdate(row, weight);
        m_right += row * (weight * dot(normal, to - from));
        m_weight += weight;
    }

    /// Moves the pose and returns by how much, in millimetres about. What nothing holds stays.
    double Apply(teeth::ToothPose& pose) const {
        if (!(m_weight > 0)) return 0;
        Eigen::Matrix<double, 6, 6> left = m_left.selfadjointView<Eigen::Lower>();
        left.diagonal().array() += 1e-5 * m_weight;
        const Eigen::Matrix<double, 6, 1> move = left.ldlt().solve(m_right);
        const Eigen::Vector3d axis = move.head<3>();
        const Eigen::Matrix3d turn = Eigen::AngleAxisd(axis.norm(), axis.normalized()).toRotationMatrix();
        const auto turned = [&](const ml::vec3d& v) {
            const Eigen::Vector3d r = turn * Eigen::Vector3d(v.x, v.y, v.z);
            return ml::vec3d(r.x(), r.y(), r.z());
        };
        pose.x = normalized(turned(pose.x));
        pose.y = normalized(turned(pose.y) - pose.x * dot(pose.x, turned(pose.y)));
        pose.z = cross(pose.x, pose.y);
        pose.origin = m_middle + turned(pose.origin - m_middle) + ml::vec3d(move[3], move[4], move[5]);
        return move.tail<3>().norm() + 5 * axis.norm();
    }

    /// How far the pose turns about an axis, in radians, for each millimetre that a point lies off its plane.
    class Turn {
    public:
        Turn(const PlaneStep& step, const ml::vec3d& axis) : m_middle(step.m_middle) {
            Eigen::Matrix<double, 6, 6> left = step.m_left.selfadjointView<Eigen::Lower>();
            left.diagonal().array() += 1e-9 * step.m_weight;
            Eigen::Matrix<double, 6, 1> about = Eigen::Matrix<double, 6, 1>::Zero();
            about.head<3>() << axis.x, axis.y, axis.z;
            m_answer = left.ldlt().solve(about);
        }
        double By(const ml::vec3d& at, const ml::vec3d& normal, double weight) const {
            const ml::vec3d turn = cross(at - m_middle, normal);
            const Eigen::Matrix<double, 6, 1> row(turn.x, turn.y, turn.z, normal.x, normal.y, normal.z);
            return weight * row.dot(m_answer);
        }

    private:
        const ml::vec3d m_middle;
        Eigen::Matrix<double, 6, 1> m_answer;
    };

private:
    const ml::vec3d m_middle;
    Eigen::Matrix<double, 6, 6> m_left = Eigen::Matrix<double, 6, 6>::Zero();
    Eigen::Matrix<double, 6, 1> m_right = Eigen::Matrix<double, 6, 1>::Zero();
    double m_weight = 0;
};
